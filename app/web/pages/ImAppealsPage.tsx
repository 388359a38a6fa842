/*
 * Hands the `actionId` from the address to the appeals view, or an empty string without one.
 */
import { useSearchParams } from 'react-router';
import { Appeals } from '#web/features/profile/rights/Appeals.tsx';

export default function ImAppealsPage() {
  const [query] = useSearchParams();
  return <Appeals wantedActionId={query.get('actionId') ?? ''} />;
}
