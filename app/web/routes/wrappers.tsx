import type { ComponentType, ReactNode } from 'react';
import { useLocation } from 'react-router';
import { PageShell } from '#web/layouts/PageShell.tsx';
import { type NavSection, useNavSection } from '#web/shared/navigation/sections.ts';
import { useCurrentUserId } from '#web/shared/session/useCurrentUserId.ts';
import { drawInFrame } from '#web/shared/ui/frameSlot.tsx';
import { ErrorBoundary } from '#web/shared/ui/loading/ErrorBoundary.tsx';
import { LoadingSlot } from '#web/shared/ui/loading/lazyPage.tsx';
import { PagePlaceholder } from '#web/shared/ui/loading/PagePlaceholder.tsx';
import { RoutePort } from '#web/shared/ui/loading/RoutePort.tsx';
import { lazyPages } from './lazyPages.ts';

type PageMode = 'create' | 'detail';

interface LazyPageProps {
  readonly name: keyof typeof lazyPages;
  readonly mode?: PageMode;
}

interface ShellProps {
  readonly page?: NavSection;
  readonly title?: string;
  readonly backTo?: string;
}

export function LazyPage({ name, mode }: LazyPageProps) {
  const Page: ComponentType<{ mode?: PageMode }> = lazyPages[name];
  return (
    <RoutePort workspace={name === 'messages'}>
      <Page mode={mode} />
    </RoutePort>
  );
}

export const ShellLazyPage = ({ page = 'profile', title, backTo, ...lazyPage }: LazyPageProps & ShellProps) => (
  <PageShell page={page} title={title} backTo={backTo}>
    <LazyPage {...lazyPage} />
  </PageShell>
);

/** For an address that no page has. */
export const NowhereRoute = () => <ShellLazyPage name="notFound" page={useNavSection()} title="页面不存在" />;

/** A page inside a frame that its route gives. */
export const InnerRoute = ({ child, page = 'profile', ...shell }: ShellProps & { readonly child: ReactNode }) => (
  <PageShell page={page} {...shell}>
    <RoutePort>{child}</RoutePort>
  </PageShell>
);

interface BesidePageProps {
  /** Answers whoever has asked for it, until it has come. */
  readonly placeholder?: ReactNode;
  readonly children: ReactNode;
}

/** What opens beside any page. When it fails the page stays. */
export const BesidePage = ({ placeholder = null, children }: BesidePageProps) => (
  <ErrorBoundary frame={drawInFrame}>
    <LoadingSlot placeholder={placeholder}>{children}</LoadingSlot>
  </ErrorBoundary>
);

/** A page that draws its own frame. Until it does, and when it fails, the frame is drawn here. */
export function GuardedRoute({ page, child }: { readonly page: NavSection; readonly child: ReactNode }) {
  const { pathname } = useLocation();
  const userId = useCurrentUserId();
  const frame = (content: ReactNode) => <PageShell page={page}>{content}</PageShell>;
  return (
    <ErrorBoundary key={`${userId}:${pathname}`} frame={frame}>
      <LoadingSlot placeholder={frame(<PagePlaceholder />)}>{child}</LoadingSlot>
    </ErrorBoundary>
  );
}
