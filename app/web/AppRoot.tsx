export const AppRoot = () => <main className="tv-port" />;
