/*
 * Replaces the browser's media globals for the length of one test, so that call code runs without
 * devices or a network. `fakeMedia()` stubs the globals and hands out lists that fill up as the
 * code opens tracks and peers; a peer mostly just records what it was given. A test drives a
 * connection by calling `turn()`, and `running()` lists what has been neither stopped nor closed.
 */
import { onTestFinished, vi } from 'vitest';

type TrackKind = 'audio' | 'video';

class FakeTrack {
  enabled = true;
  isLive = true;
  onended: (() => void) | undefined;
  readonly kind: TrackKind;
  constructor(kind: TrackKind) {
    this.kind = kind;
  }
  stop() {
    this.isLive = false;
  }
}

class FakeStream {
  readonly tracks: FakeTrack[];
  constructor(tracks: FakeTrack[] = []) {
    this.tracks = tracks;
  }
  getTracks = () => this.tracks;
  addTrack = (track: FakeTrack) => void this.tracks.push(track);
}

interface FakeDescription {
  readonly type: string;
  readonly sdp: string;
}

export class FakePeer extends EventTarget {
  connectionState = 'new';
  iceConnectionState = 'connected';
  /**
   * Already complete, so code that waits for gathering goes on at its first check.
   */
  iceGatheringState = 'complete';
  localDescription: FakeDescription | undefined;
  remoteDescription: FakeDescription | undefined;
  onconnectionstatechange: (() => void) | undefined;
  onicecandidate: ((event: { candidate: object | null }) => void) | undefined;
  ontrack: ((event: object) => void) | undefined;
  /**
   * One entry per track or kind, direction first: a camera track added as 'sendonly' gives
   * 'sendonly video'. `addTrack` ends up here too, as 'sendrecv'.
   */
  readonly media: string[] = [];
  readonly candidates: string[] = [];
  readonly settings: RTCConfiguration;
  stats = new Map<string, object>();

  constructor(settings: RTCConfiguration) {
    super();
    this.settings = settings;
  }
  addTransceiver = (source: FakeTrack | TrackKind, { direction }: { direction: string }) =>
    void this.media.push(`${direction} ${typeof source === 'string' ? source : source.kind}`);
  /**
   * Empty, so a loop that sets codec preferences has nothing to do, and the undefined capabilities
   * stubbed below cause no error.
   */
  getTransceivers = () => [];
  addTrack = (track: FakeTrack) => this.addTransceiver(track, { direction: 'sendrecv' });
  createOffer = async () => ({ type: 'offer', sdp: 'own offer' });
  createAnswer = async () => ({ type: 'answer', sdp: 'own answer' });
  async setLocalDescription(description: FakeDescription) {
    this.localDescription = description;
  }
  async setRemoteDescription(description: FakeDescription) {
    this.remoteDescription = description;
  }
  async addIceCandidate({ candidate }: { candidate: string }) {
    this.candidates.push(candidate);
  }
  getStats = async () => this.stats;
  close() {
    this.connectionState = 'closed';
  }

  /**
   * The state is set before the handler runs, because handlers get no argument and read it from
   * the peer.
   */
  turn(state: string) {
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }
}

/** Stands in for camera, microphone and connections, and tells which of them still run. */
export function fakeMedia() {
  const peers: FakePeer[] = [];
  const tracks: FakeTrack[] = [];
  const getUserMedia = vi.fn(async ({ video }: { video: boolean }) => {
    const opened = [new FakeTrack('audio'), ...(video ? [new FakeTrack('video')] : [])];
    tracks.push(...opened);
    return new FakeStream(opened);
  });
  const globals = {
    MediaStream: FakeStream,
    RTCRtpReceiver: { getCapabilities: () => undefined },
    RTCPeerConnection: class extends FakePeer {
      constructor(settings: RTCConfiguration) {
        super(settings);
        // Kept in order of creation, which lets a test tell the peers apart by index.
        peers.push(this);
      }
    },
  };
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  Object.assign(navigator, { mediaDevices: { getUserMedia } });
  // Runs even when the test fails, so the next one starts without these globals.
  onTestFinished(() => {
    vi.unstubAllGlobals();
    Object.assign(navigator, { mediaDevices: undefined });
  });
  return {
    peers,
    tracks,
    getUserMedia,
    running: () => [...tracks.filter(({ isLive }) => isLive), ...peers.filter(({ connectionState }) => connectionState !== 'closed')],
  };
}
