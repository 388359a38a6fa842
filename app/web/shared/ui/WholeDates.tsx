/** Text in which no line ends within a date or begins with a dot. The browser would break it after hyphens and before dots. */
export const WholeDates = ({ text }: { readonly text: string }) =>
  text.split(/(\d{4}-\d\d-\d\d(?:\s\d\d:\d\d)?)/).map((part, place) =>
    place % 2 === 0 ? (
      part.replaceAll(' · ', '\u00A0· ')
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a date is known by its place alone, as the same one may come twice.
      <span key={place} className="tv-date">
        {part}
      </span>
    ),
  );
