import { CAPTCHA_PROOF } from './http/auth';

/**
 * Replaces the captcha vendor's script. Like that script, it has a constructor with the app id and a
 * callback, and a `show` that draws the captcha, here as two buttons.
 */
export const captchaScript = `window.TencentCaptcha = class {
  constructor(appId, callback) {
    this.appId = appId;
    this.callback = callback;
  }
  show() {
    const proof = ${JSON.stringify(CAPTCHA_PROOF)};
    const button = (id, text, result) => {
      const element = document.createElement('button');
      element.id = id;
      element.textContent = text;
      element.style.cssText = 'display:block;margin:24px auto;padding:12px 24px;font-size:17px';
      element.onclick = () => this.callback(result);
      document.body.append(element);
    };
    document.body.dataset.appId = this.appId;
    button('captcha-solve', 'I am a person', { ret: 0, appid: this.appId, ...proof });
    button('captcha-dismiss', 'Not now', { ret: 2 });
  }
};
`;
