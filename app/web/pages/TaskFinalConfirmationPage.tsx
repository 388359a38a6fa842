import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function TaskFinalConfirmationPage() {
  return <PagePlaceholder />;
}
