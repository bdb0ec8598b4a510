/** The links of a branch, in the order of the form. Customers see them as buttons on their bills. */
export const SOCIAL_LINKS = {
  facebook: 'Facebook',
  instagram: 'Instagram',
  whatsapp: 'WhatsApp',
  youtube: 'YouTube',
  tiktok: 'TikTok',
  twitter: 'X (Twitter)',
  linkedin: 'LinkedIn',
  telegram: 'Telegram',
  website: 'Website',
} as const

export type SocialLink = keyof typeof SOCIAL_LINKS

/** Only web addresses may become buttons: an address such as `javascript:…` would run in the customer's browser. */
export function isSocialLink(key: SocialLink, value: string): boolean {
  if (key === 'whatsapp' && /^\+?[\d\s()-]{7,20}$/.test(value)) return true
  return /^https?:\/\//i.test(value) && URL.canParse(value)
}
