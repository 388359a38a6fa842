/** The address of a file of the build, such as "assets/design/brand-r.png". */
export const assetUrl = (path: string) => import.meta.env.BASE_URL.replace(/\/$/, '') + path.replace(/^\/?/, '/');

/** Where a picture stands: a web address and a path as they are, a bare name among the app's own pictures. */
export const designAssetUrl = (picture: string) => (/^(https?:\/\/|\/)/i.test(picture) ? picture : `/assets/design/${picture}`);
