/** The service's https origin. The window app runs under it. A bundled host has the value of its build. */
export const ORIGIN = process.env.TELVARO_SERVICE_ORIGIN ?? 'https://app.telvaro.example';
