/** Not built yet: shows short notices. */
export const ToastHost = () => null;
