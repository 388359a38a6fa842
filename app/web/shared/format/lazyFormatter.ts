/** An `Intl` formatter takes milliseconds to make, a segmenter dozens: each is made for its first text, not when the window starts. */
export function lazyFormatter<Form>(make: () => Form): () => Form {
  let form: Form | undefined;
  return () => {
    form ??= make();
    return form;
  };
}
