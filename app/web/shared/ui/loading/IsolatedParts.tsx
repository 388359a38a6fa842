import { Children, type ReactNode } from 'react';
import { ErrorBoundary } from './ErrorBoundary.tsx';

/** The parts of a record page. What the other side has written may break the one that shows it, but not the buttons that answer it. */
export const IsolatedParts = ({ children }: { readonly children: ReactNode }) =>
  Children.map(children, (part) => <ErrorBoundary title="这部分内容无法显示">{part}</ErrorBoundary>);
