export { BrowserLogin as default } from '@/web/account/BrowserLogin';
