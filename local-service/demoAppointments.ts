/** Appointments that conversations speak of. */
export const demoAppointments = {
  interfaceReview: { id: 1_961_204_882_017_450_024n, title: '品牌界面走查（2 小时）' },
  iconReview: { id: 1_961_204_882_017_450_031n, title: '图标评审（1 小时）' },
};
