import { navItems, useNavSection } from '#web/shared/navigation/sections.ts';
import { NotThere } from '#web/shared/ui/NotThere.tsx';

/** Leads to the part of the app in which its address would lie. */
export default function NotFoundPage() {
  const section = useNavSection();
  const { title = '个人中心' } = navItems.find(({ key }) => key === section) ?? {};
  return (
    <NotThere
      title="页面地址无效或已调整"
      detail="请核对链接，或从这里继续。"
      list={`/${section}`}
      label={`返回${title}`}
      track="pages/NotFoundPage.Link"
    />
  );
}
