export { DocsPage as default } from '@/web/guide/DocsPage';
