import './loading.css';

interface LoadingSkeletonProps {
  readonly variant?: 'workbench' | 'cards';
}

export const LoadingSkeleton = ({ variant = 'cards' }: LoadingSkeletonProps) => (variant === 'workbench' ? <Workbench /> : <Cards />);

/** Has the panes of the message workspace, so that nothing moves when it arrives. */
const Workbench = () => (
  <div className="message-workspace loading-view" role="status" aria-busy="true" aria-label="正在加载工作台">
    <section className="tv-conversations">
      <div className="tv-skeleton">
        <i className="skeleton-control" />
        {places(5).map((place) => (
          <div className="skeleton-row" key={place}>
            <i className="is-round" />
            <i style={share(60)} />
            <i style={share(90)} />
          </div>
        ))}
      </div>
    </section>
    <section className="tv-chat">
      <div className="tv-skeleton skeleton-chat">
        <i style={share(30)} />
        <i className="skeleton-bubble" style={share(70)} />
        <i className="skeleton-bubble is-mine" style={share(55)} />
        <i className="skeleton-bubble is-tall" style={share(85)} />
      </div>
    </section>
  </div>
);

const Cards = () => (
  <div className="tv-stack loading-view" role="status" aria-busy="true" aria-label="正在加载页面">
    <div className="tv-skeleton skeleton-toolbar">
      <i className="skeleton-control" style={share(45)} />
      <i className="skeleton-control" style={share(10)} />
    </div>
    <div className="tv-grid">
      {places(6).map((place) => (
        <div className="tv-card tv-skeleton" key={place}>
          <div className="skeleton-row">
            <i className="is-round" />
            <i style={share(55)} />
          </div>
          <i style={share(85)} />
          <i style={share(70)} />
          <div className="skeleton-thumbnails">
            <i />
            <i />
            <i />
          </div>
        </div>
      ))}
    </div>
  </div>
);

const places = (count: number) => Array.from({ length: count }, (_, place) => place);
const share = (percent: number) => ({ '--w': `${percent}%` }) as React.CSSProperties;
