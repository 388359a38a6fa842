import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskRatingArchivePage() {
  return <PagePlaceholder />;
}
