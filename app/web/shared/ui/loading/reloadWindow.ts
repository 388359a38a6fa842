/** In a module of its own because no test can replace what belongs to `location`. */
export const reloadWindow = (): void => location.reload();
