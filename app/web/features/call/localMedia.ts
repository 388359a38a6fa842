import type { CallType } from './callRules.ts';

const failureTexts = new Map([
  ['NotAllowedError', '浏览器已阻止访问麦克风/摄像头，请在地址栏权限设置里允许后重试'],
  ['SecurityError', '浏览器已阻止访问麦克风/摄像头，请在地址栏权限设置里允许后重试'],
  ['NotFoundError', '没有找到可用的麦克风或摄像头'],
  ['DevicesNotFoundError', '没有找到可用的麦克风或摄像头'],
  ['NotReadableError', '麦克风或摄像头被其它程序占用，请关闭后重试'],
]);

/** Switches on the microphone, and the camera for a video call. Whoever gets the stream switches them off. */
export async function openLocalMedia(callType: CallType): Promise<MediaStream> {
  // Plain http pages have no devices.
  if (!navigator.mediaDevices) throw new Error('当前浏览器不支持音视频采集，请改用桌面端');
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: true, video: callType === 'video' });
  } catch (failure) {
    const name = failure instanceof Error ? failure.name : '';
    throw new Error(failureTexts.get(name) ?? '打开麦克风或摄像头失败');
  }
}
