import { type ComponentType, createContext, type ReactNode, Suspense, useContext, useEffect, useState } from 'react';

const PlaceholderContext = createContext<ReactNode>(null);

/** Holds a page and shows the placeholder until its module has arrived. */
export const LoadingSlot = ({ placeholder, children }: { readonly placeholder: ReactNode; readonly children: ReactNode }) => (
  <PlaceholderContext value={placeholder}>
    <Suspense fallback={placeholder}>{children}</Suspense>
  </PlaceholderContext>
);

/**
 * A page whose module is fetched when it is first drawn, and kept.
 * React's own `lazy` holds a placeholder on screen for 300 ms, though the module is there after 20.
 */
export function pageUnit<Props extends object>(load: () => Promise<{ readonly default: ComponentType<Props> }>): ComponentType<Props> {
  let Page: ComponentType<Props> | undefined;

  // biome-ignore lint/correctness/noComponentHookFactories: made once for each module, as by `lazy`.
  return function PageUnit(props: Props) {
    const placeholder = useContext(PlaceholderContext);
    const [fetched, setFetched] = useState<{ readonly failure?: unknown }>();
    // Not whether it is there by the time of the effect: then nothing would draw the page in place of the placeholder.
    const isMissing = !Page;
    useEffect(() => {
      if (!isMissing) return;
      const drawn = new AbortController();
      const fetchPage = () =>
        load().then(
          (unit) => {
            Page = unit.default;
            setFetched({});
          },
          (failure) => {
            if (navigator.onLine) setFetched({ failure });
            // The page frame says that the window goes on by itself when the network is back.
            else window.addEventListener('online', fetchPage, { once: true, signal: drawn.signal });
          },
        );
      void fetchPage();
      return () => drawn.abort();
    }, [isMissing]);
    if (fetched && 'failure' in fetched) throw fetched.failure;
    return Page ? <Page {...props} /> : placeholder;
  };
}
