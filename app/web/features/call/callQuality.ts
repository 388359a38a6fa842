import { clampNumber } from './callRules.ts';

/** How well the other side arrived between two looks. */
interface CallQuality {
  readonly inboundBitrateKbps: number;
  readonly packetLossPct: number;
  readonly jitterMs?: number;
  readonly rttMs?: number;
  readonly resolution?: string;
}

const longestStepMs = 30_000;
const longestDelayMs = 60_000;
const maxBitrateKbps = 100_000;

export function createCallQualitySampler() {
  let previous: ReadonlyMap<string, Counters> = new Map();

  /** Compares with the look before; without one there is nothing to tell. */
  function sample(report: RTCStatsReport): CallQuality | undefined {
    const stats: readonly Partial<Stats>[] = [...report.values()];
    const streams = stats.filter(isInbound);
    const counters = new Map(streams.map((stream) => [stream.id, countersOf(stream)]));
    const steps = [...counters].map(([id, now]) => stepBetween(previous.get(id), now)).filter((step) => step !== undefined);
    previous = counters;
    if (steps.length === 0) return undefined;

    const sum = (countOf: (step: Counters) => number) => steps.reduce((total, step) => total + countOf(step), 0);
    const lost = sum(({ packetsLost }) => packetsLost);
    const sent = lost + sum(({ packetsReceived }) => packetsReceived);
    const jitters = streams.map(({ jitter }) => jitter).filter(Number.isFinite);
    const path = stats.findLast(isUsedPath);
    const picture = streams.findLast(
      ({ kind, frameWidth, frameHeight }) => kind === 'video' && [frameWidth, frameHeight].every(isPictureSide),
    );
    return {
      inboundBitrateKbps: Math.round(
        clampNumber(
          sum(({ bytesReceived, timestamp }) => (bytesReceived * 8) / timestamp),
          maxBitrateKbps,
        ),
      ),
      packetLossPct: sent > 0 ? toThousandths((lost * 100) / sent) : 0,
      ...(jitters.length > 0 && { jitterMs: inMs(Math.max(...jitters)) }),
      ...(path && { rttMs: inMs(path.currentRoundTripTime) }),
      ...(picture && { resolution: `${Math.trunc(picture.frameWidth)}x${Math.trunc(picture.frameHeight)}` }),
    };
  }

  return { sample };
}

/** How many packets of sound and picture have come so far. */
export const countArrived = (report: RTCStatsReport): number =>
  [...report.values()].filter(isInbound).reduce((total, { packetsReceived }) => total + packetsReceived, 0);

type Stats = RTCStats &
  Required<RTCInboundRtpStreamStats & RTCIceCandidatePairStats> & { readonly isRemote: boolean; readonly selected: boolean };

const counterNames = ['bytesReceived', 'packetsReceived', 'packetsLost', 'timestamp'] as const;
type Counters = Readonly<Record<(typeof counterNames)[number], number>>;

const isInbound = (entry: Partial<Stats>): entry is Stats =>
  entry.type === 'inbound-rtp' &&
  !entry.isRemote &&
  (entry.kind === 'audio' || entry.kind === 'video') &&
  counterNames.every((name) => Number.isFinite(entry[name]));

const isUsedPath = (entry: Partial<Stats>): entry is Stats =>
  entry.type === 'candidate-pair' &&
  entry.state === 'succeeded' &&
  (entry.nominated === true || entry.selected === true) &&
  Number.isFinite(entry.currentRoundTripTime);

const isPictureSide = (side: number) => side >= 16 && side <= 8_192;

const mapCounters = (read: (name: keyof Counters) => number) =>
  Object.fromEntries(counterNames.map((name) => [name, read(name)])) as Counters;

const countersOf = (stream: Stats) => mapCounters((name) => Math.max(0, stream[name]));

/** What came in between; nothing when a counter began anew or the looks lie too far apart. */
function stepBetween(before: Counters | undefined, now: Counters): Counters | undefined {
  if (!before) return undefined;
  const step = mapCounters((name) => now[name] - before[name]);
  const isSound = counterNames.every((name) => step[name] >= 0) && step.timestamp > 0 && step.timestamp <= longestStepMs;
  return isSound ? step : undefined;
}

const inMs = (seconds: number) => toThousandths(clampNumber(seconds * 1_000, longestDelayMs));

const toThousandths = (value: number) => Math.round(value * 1_000) / 1_000;
