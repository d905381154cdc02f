export { PublicSiteRedirect as default } from '@/web/landing/PublicSiteRedirect';
