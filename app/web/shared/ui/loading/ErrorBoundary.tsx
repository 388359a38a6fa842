import { TriangleAlert } from 'lucide-react';
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { isChunkLoadError, reloadForNewRelease } from './chunkReload.ts';
import { reloadWindow } from './reloadWindow.ts';

interface ErrorBoundaryProps {
  readonly level?: 'app' | 'route';
  readonly title?: string;
  readonly onReset?: () => void;
  /** Draws the recovery card where the failed children brought a page frame of their own. */
  readonly frame?: (card: ReactNode) => ReactNode;
  readonly children: ReactNode;
}

interface ErrorBoundaryState {
  readonly failure: 'none' | 'chunk' | 'other';
}

const texts = {
  chunk: {
    title: '页面资源已更新',
    text: '服务端刚刚发布了新版本，刷新一次即可加载最新界面，当前账号与已保存草稿不会丢失。',
  },
  other: {
    title: '页面遇到了意外中断',
    text: '已拦截本次异常，避免影响其他功能区。你可以先重试恢复，或刷新页面重新载入。',
  },
};

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { failure: 'none' };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { failure: isChunkLoadError(error) ? 'chunk' : 'other' };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    console.error(`[ErrorBoundary:${this.props.level ?? 'route'}]`, error, info.componentStack);
    if (isChunkLoadError(error)) reloadForNewRelease();
  }

  private readonly retry = () => {
    this.setState({ failure: 'none' });
    this.props.onReset?.();
  };

  override render(): ReactNode {
    const { level = 'route', title, frame = (card) => card, children } = this.props;
    const { failure } = this.state;
    if (failure === 'none') return children;
    return frame(
      <section className={`tv-error-boundary is-${level}`} role="alert" aria-live="assertive">
        <TriangleAlert size={22} aria-hidden />
        <h2>{title ?? texts[failure].title}</h2>
        <p>{texts[failure].text}</p>
        <div className="tv-buttons">
          {failure === 'other' && (
            <button className="tv-button" type="button" data-track="shared/ui/ErrorBoundary.button" onClick={this.retry}>
              重试恢复
            </button>
          )}
          <button className="tv-button is-primary" type="button" data-track="shared/ui/ErrorBoundary.button.2" onClick={reloadWindow}>
            刷新页面
          </button>
        </div>
      </section>,
    );
  }
}
