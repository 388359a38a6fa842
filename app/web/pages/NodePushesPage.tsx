/*
 * Puts the node pushes view on a page, passing it nothing.
 */
import { NodePushes } from '#web/features/node-pushes/NodePushes.tsx';

export default function NodePushesPage() {
  return <NodePushes />;
}
