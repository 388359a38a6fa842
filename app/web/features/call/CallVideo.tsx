import { useCallback } from 'react';

interface CallMediaProps {
  readonly stream: MediaStream | undefined;
  readonly muted?: boolean;
}

/** Shows one media stream as it comes. */
export const CallVideo = ({ stream, muted = false }: CallMediaProps) => (
  <video ref={usePlayed(stream)} autoPlay playsInline muted={muted} />
);

/** The sound of a call without a picture. */
// biome-ignore lint/a11y/useMediaCaption: nobody writes down what is being said.
export const CallSound = ({ stream }: CallMediaProps) => <audio ref={usePlayed(stream)} autoPlay />;

const usePlayed = (stream: MediaStream | undefined) =>
  useCallback(
    (player: HTMLMediaElement | null) => {
      if (player) player.srcObject = stream ?? null;
    },
    [stream],
  );
