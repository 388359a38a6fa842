/** What reads codes in a picture. Not every browser brings one. */
interface CodeDetector {
  detect(picture: ImageBitmap): Promise<readonly { readonly rawValue: string }[]>;
}

declare global {
  interface Window {
    readonly BarcodeDetector?: new (options: { readonly formats: readonly string[] }) => CodeDetector;
  }
}

/** The text of the QR code in a picture. Fails with a text for the user. */
export async function readPictureCode(file: File): Promise<string> {
  if (!window.BarcodeDetector) throw new Error('当前浏览器不支持二维码识别，请使用手动编号绑定');
  const text = await firstCode(new window.BarcodeDetector({ formats: ['qr_code'] }), file).catch(() => {
    // The browser would tell in English what is wrong with the file.
    throw new Error('二维码读取失败，请手输编号');
  });
  if (!text) throw new Error('未识别到设备二维码');
  return text;
}

async function firstCode(detector: CodeDetector, file: File): Promise<string | undefined> {
  const picture = await createImageBitmap(file);
  try {
    return (await detector.detect(picture))[0]?.rawValue;
  } finally {
    picture.close();
  }
}
