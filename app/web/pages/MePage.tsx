/*
 * Shows the shared placeholder instead of content of its own.
 */
import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function MePage() {
  return <PagePlaceholder />;
}
