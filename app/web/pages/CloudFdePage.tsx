import { PagePlaceholder } from './PagePlaceholder.tsx';

export default function CloudFdePage() {
  return <PagePlaceholder />;
}
