/** Plays the captcha vendor's script in the page that loads it. */
export const captchaWidget = `
window.TencentCaptcha = class {
  constructor(appId, onResult) {
    this.onResult = onResult;
  }

  show() {
    const dialog = document.createElement('dialog');
    dialog.className = 'tv-dialog';
    dialog.setAttribute('aria-label', '安全验证');
    dialog.innerHTML =
      '<div class="tv-dialog-body"><p>请确认你不是机器人。</p></div>' +
      '<form class="tv-dialog-foot" method="dialog">' +
      '<button class="tv-button" value="">取消</button><button class="tv-button is-primary" value="passed">通过验证</button></form>';
    dialog.addEventListener('close', () => {
      dialog.remove();
      const passed = dialog.returnValue === 'passed';
      this.onResult(passed ? { ret: 0, ticket: 'ticket-' + Date.now(), randstr: '@demo' } : { ret: 2 });
    });
    document.body.append(dialog);
    dialog.showModal();
  }
};
`;
