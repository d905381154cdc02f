/** At some addresses, clients reach the API at the root, at others below "/api". */
export const withoutApiPrefix = (url: string): string => url.replace(/^\/api(?=\/)/, '');
