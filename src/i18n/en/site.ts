/** The public pages, except for the documentation. */
export const site = {
  // The landing page
  landing_simple_contact: 'Contact us',

  // Downloads
  dl_coming_soon: 'Coming soon',
  dl_download: 'Download',

  // Privacy and support
  privacy_title: 'Privacy Policy',
  privacy_updated: 'Last updated and effective: September 17, 2026',
  privacy_unpublished: 'No privacy policy has been published yet.',
  support_email_unpublished: 'No e-mail address has been published yet.',
} as const;
