/** The address of a file of the build, such as "assets/design/brand-r.png". */
export const assetUrl = (path: string) => import.meta.env.BASE_URL.replace(/\/$/, '') + path.replace(/^\/?/, '/');
