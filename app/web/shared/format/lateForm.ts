/** A form of `Intl` takes some milliseconds to make, a segmenter dozens. It is made for its first text, not when the window starts. */
export function lateForm<Form>(make: () => Form): () => Form {
  let form: Form | undefined;
  return () => {
    form ??= make();
    return form;
  };
}
