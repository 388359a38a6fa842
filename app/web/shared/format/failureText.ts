export const failureText = (failure: unknown, fallback: string) =>
  failure instanceof Error && failure.message.trim() ? failure.message : fallback;
