/**
 * Clients request "/api/sessions" from a public service, and "/sessions" in a private network. This service
 * answers both.
 */
export const withoutApiPrefix = (url: string): string => url.replace(/^\/api(?=\/)/, '');
