import { expect, test } from 'vitest';
import { createCallQualitySampler } from './callQuality.ts';

const reportOf = (...stats: object[]) => new Map(stats.map((entry, at) => [String(at), { id: String(at), ...entry }])) as RTCStatsReport;
const stream = (timestamp: number, packetsReceived: number, packetsLost = 0, more = {}) => ({
  ...{ type: 'inbound-rtp', kind: 'video', timestamp, bytesReceived: packetsReceived * 1_000, packetsReceived, packetsLost },
  ...more,
});

test('two looks tell how the other side arrives', () => {
  const { sample } = createCallQualitySampler();
  expect(sample(reportOf(stream(0, 10)))).toBeUndefined();
  const path = { type: 'candidate-pair', state: 'succeeded', nominated: true, currentRoundTripTime: 0.0421 };
  const picture = { jitter: 0.0051234, frameWidth: 640, frameHeight: 480 };
  expect(sample(reportOf(stream(1_000, 12, 1, picture), path, { ...path, nominated: false, currentRoundTripTime: 9 }))).toEqual({
    ...{ inboundBitrateKbps: 16, packetLossPct: 33.333, jitterMs: 5.123, rttMs: 42.1, resolution: '640x480' },
  });
});

test.each([
  ['a counter that began anew', stream(1_000, 5)],
  ['too long a time', stream(30_001, 20)],
  ['no time', stream(0, 20)],
  ['what is sent', stream(1_000, 20, 0, { type: 'outbound-rtp' })],
  ['a counter that is missing', stream(1_000, 20, Number.NaN)],
])('%s tells nothing', (_name, next) => {
  const { sample } = createCallQualitySampler();
  sample(reportOf(stream(0, 10)));
  expect(sample(reportOf(next))).toBeUndefined();
});
