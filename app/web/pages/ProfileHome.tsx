import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function ProfileHome() {
  return <PagePlaceholder />;
}
