import type { CallSignal } from './callRecords.ts';
import type { CallInfo } from './callRules.ts';

/** How sound and picture get from one side of a call to the other. */
export interface MediaPath {
  /** Rings at the other side. */
  readonly offer: () => Promise<void>;
  /** Answers the other side's offer. */
  readonly accept: () => Promise<void>;
  /** Takes what the other side says about the media. */
  readonly hear: (signal: CallSignal) => Promise<void>;
}

/** What a path gets from the call it serves. After the end of the call its operations fail and its reports are not heard. */
export interface CallLine {
  readonly getInfo: () => CallInfo;
  /** Switches on the microphone, and the camera for a video call, until the call ends. */
  readonly openMedia: () => Promise<MediaStream>;
  /** Without a `callId` the service gives one. */
  readonly sendOffer: (offer: { readonly callId?: string; readonly [field: string]: unknown }) => Promise<void>;
  readonly send: (type: string, fields: object) => Promise<void>;

  /** False when the call has been accepted before. */
  readonly onAccepted: () => boolean;
  readonly onRemoteStream: (stream: MediaStream | undefined) => void;
  readonly onConnected: () => void;
  /** Nothing arrives for the moment. It may come back. */
  readonly onStalled: () => void;
  readonly onFailure: (text: string) => void;
  /** Says how to stop what the path has started. */
  readonly onEnded: (stop: () => void) => void;
}
