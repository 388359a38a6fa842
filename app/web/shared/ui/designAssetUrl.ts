/** Where a picture stands: a web address and a path as they are, a bare name among the app's own pictures. */
export const designAssetUrl = (picture: string) => (/^(https?:\/\/|\/)/i.test(picture) ? picture : `/assets/design/${picture}`);
