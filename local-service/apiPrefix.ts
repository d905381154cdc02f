/** Clients reach the API at the root of some addresses and below "/api" at the others. */
export const withoutApiPrefix = (url: string): string => url.replace(/^\/api(?=\/)/, '');
