import { SearchX } from 'lucide-react';
import { Link } from 'react-router';

export default function NotFoundPage() {
  return (
    <section className="tv-empty">
      <SearchX className="tv-icon" aria-hidden />
      <h2>页面地址无效或已调整</h2>
      <Link className="tv-button is-primary" to="/messages" data-track="pages/NotFoundPage.Link">
        返回工作台
      </Link>
    </section>
  );
}
