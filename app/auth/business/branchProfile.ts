import { isSocialLink, SOCIAL_LINKS, type SocialLink } from '../../../common/text/socialLinks'
import type { Branch } from '../types'
import type { BranchFields } from './BranchInputs'

export type SocialLinks = Record<SocialLink, string>

const LINKS = Object.keys(SOCIAL_LINKS) as SocialLink[]

/** Every link of the form, empty where the branch has none. Older rows hold their links as JSON text. */
export function parseSocialLinks(stored: Branch['social_media_links']): SocialLinks {
  const links = typeof stored === 'string' ? parse(stored) : stored
  const textOf = (key: SocialLink) => {
    const text: unknown = links?.[key]
    return typeof text === 'string' ? text.trim() : ''
  }
  return Object.fromEntries(LINKS.map(key => [key, textOf(key)])) as SocialLinks
}

function parse(text: string): Record<string, string> | null {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** What is sent of the form: only links that are filled in, so that the others show no button on the bills. */
export function buildBranchProfilePayload(fields: BranchFields, links: SocialLinks) {
  const filled = LINKS.flatMap(key => {
    const text = links[key].trim()
    return text ? [[key, toAddress(key, text)]] : []
  })
  return { ...fields, social_media_links: Object.fromEntries(filled) as Partial<SocialLinks> }
}

/** People write "facebook.com/shop"; a button on a bill needs the whole address. */
function toAddress(key: SocialLink, text: string): string {
  const isBare = /^[\w-]+(\.[\w-]+)+([/?#]|$)/.test(text) && !isSocialLink(key, text)
  return isBare ? `https://${text}` : text
}
