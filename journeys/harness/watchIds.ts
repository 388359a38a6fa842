/**
 * Runs in every page. People know things by their titles, dates and kinds: long ids, digests and the service's own words for states stand
 * folded, for whoever has to quote them. Where one is openly shown or read out, the console says so, which fails the journey.
 */
export function watchIds(): void {
  if (window !== top) return;
  const unreadable = /[0-9a-f]{12}|[0-9a-f]{8}…|[A-Za-z]_[A-Za-z]/;
  const told = new Set<string>();
  let isDue = false;
  new MutationObserver(() => {
    if (!isDue) requestAnimationFrame(look);
    isDue = true;
  }).observe(document, { subtree: true, childList: true, characterData: true, attributeFilter: ['aria-label', 'open', 'title'] });

  /** Once for each picture that the browser draws. */
  function look() {
    isDue = false;
    for (const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT); texts.nextNode(); ) {
      check(texts.currentNode.nodeValue, texts.currentNode.parentElement);
    }
    for (const element of document.querySelectorAll<HTMLElement>('[aria-label], [title]')) {
      check(element.ariaLabel, element);
      check(element.title, element);
    }
  }

  function check(text: string | null, element: HTMLElement | null) {
    if (!text || !unreadable.test(text) || told.has(text)) return;
    // What was typed is the user's own.
    if (!element?.checkVisibility({ visibilityProperty: true }) || element.closest('style, script, textarea, details > :not(summary)'))
      return;
    told.add(text);
    console.error(`On ${location.pathname} an id or a code is openly shown: "${text}".`);
  }
}
