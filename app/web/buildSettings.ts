/** What a build fixes. Each value can be given when the window app is built. */
const settings = import.meta.env;

/** The service's absolute address; empty for the page's own origin. */
export const apiBaseUrl: string = (settings.VITE_API_BASE_URL ?? '').replace(/\/+$/, '');
/** The service's number for this kind of client. */
export const appClientType: number = Number(settings.VITE_CLIENT_TYPE ?? 20);
export const clientSource: string = settings.VITE_CLIENT_SOURCE ?? 'dodozu-web';
/** The script of the outside captcha vendor, for the stand-alone captcha page. */
export const captchaScriptUrl: string = settings.VITE_CAPTCHA_SCRIPT_URL ?? '/captcha/widget.js';
export const appVersion = '0.1.24';
export const appChannel = 'release';
