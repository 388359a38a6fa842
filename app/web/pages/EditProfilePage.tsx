import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function EditProfilePage() {
  return <PagePlaceholder />;
}
