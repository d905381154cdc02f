/** The public pages, the documentation aside. */
export const site = {
  // The landing page
  landing_simple_contact: 'Contact us',

  // Downloads
  dl_coming_soon: 'Coming soon',

  // Privacy and support
  privacy_title: 'Privacy Policy',
  privacy_updated: 'Last updated and effective: September 17, 2026',
} as const;
