import { pickNumber, type Row, recordOrEmpty } from '#web/shared/api/answerReaders.ts';
import { pathPart } from '#web/shared/api/apiPath.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';
import { httpClient } from '#web/shared/api/httpClient.ts';

const base = '/app-api/vizid/app';
const page = (pageNo: number, pageSize: number) => ({ params: { pageNo, pageSize } });

/** The signed-in user's own account. */
export const userApi = {
  getIdentityStatus: (signal?: AbortSignal) => httpClient.get(`${base}/identity/status`, { signal }),
  submitIdentityVerify: (form: object) => httpClient.post(`${base}/identity/verify`, form),
  getProfile: () => httpClient.get(`${base}/user/profile`).then(recordOrEmpty),
  updateProfile: (fields: Row) => httpClient.put(`${base}/user/profile`, fields),
  uploadAvatar: (file: File) => httpClient.post(`${base}/file/upload`, avatarForm(file)).then(recordOrEmpty),
  getReputation: (userId: BusinessId) => httpClient.get(`${base}/reputation/${pathPart(userId)}`),
  getPracticeRecords: (pageNo = 1, pageSize = 5) => httpClient.get(`${base}/user/practice-record/page`, page(pageNo, pageSize)),
  applyPracticeCertificate: (recordId: BusinessId) => httpClient.post(`${base}/user/practice-certificate/apply`, { recordIds: [recordId] }),
  getNotifications: (pageNo = 1, pageSize = 20) => httpClient.get(`${base}/notification/page`, page(pageNo, pageSize)),
  /** Never negative, and 0 when the service gives no number. */
  getUnreadCount: () =>
    httpClient
      .get(`${base}/notification/unread-count`)
      .then((answer) => Math.max(0, Math.floor(pickNumber(recordOrEmpty(answer), 'unreadCount') ?? 0))),
  markNotificationRead: (id: BusinessId) => httpClient.post(`${base}/notification/${pathPart(id)}/read`, {}),
  markAllNotificationsRead: () => httpClient.post(`${base}/notification/read-all`, {}),
  removeNotification: (id: BusinessId) => httpClient.delete(`${base}/notification/${pathPart(id)}`),
  getCapabilityFavorites: (pageNo = 1, pageSize = 1) => httpClient.get(`${base}/capability/favorite/page`, page(pageNo, pageSize)),
  getInviteCode: () => httpClient.get(`${base}/invite/my-code`),
  getInviteStats: () => httpClient.get(`${base}/invite/my-stats`),
  getSettings: () => httpClient.get(`${base}/settings/mine`).then(recordOrEmpty),
  saveSettings: (settings: Row) => httpClient.put(`${base}/settings/mine`, settings),
};

/** Users can be found by their phone number unless they have switched that off. */
export const isPhoneDiscoverable = (settings: Row | null | undefined): boolean =>
  ![false, 0, '0', 'false'].some((no) => no === settings?.phoneDiscoverable);

function avatarForm(file: File): FormData {
  const form = new FormData();
  form.append('file', file, file.name);
  form.append('directory', 'avatar');
  return form;
}
