/** How much room of a large field is taken. */
export const TextCount = ({ text, longest }: { readonly text: string; readonly longest: number }) => (
  <span className="tv-field-foot">
    <span className="tv-count">
      {text.length} / {longest}
    </span>
  </span>
);
