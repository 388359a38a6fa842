/** What an offer is about, in single words. */
export const OfferTags = ({ tags }: { readonly tags: readonly string[] }) => (
  <span className="tv-chips market-offer-tags">
    {[...new Set(tags)].map((tag) => (
      <span key={tag} className="tv-tag">
        {tag}
      </span>
    ))}
  </span>
);
