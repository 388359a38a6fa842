import { useCallback } from 'react';

interface CallVideoProps {
  readonly stream: MediaStream | undefined;
  readonly muted?: boolean;
}

/** Shows one media stream as it comes. */
export function CallVideo({ stream, muted = false }: CallVideoProps) {
  const attach = useCallback(
    (video: HTMLVideoElement | null) => {
      if (video) video.srcObject = stream ?? null;
    },
    [stream],
  );
  return <video ref={attach} autoPlay playsInline muted={muted} />;
}
