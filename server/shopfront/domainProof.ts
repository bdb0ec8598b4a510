/*
 * Tells by a TXT record in DNS whether a domain belongs to a business, and refuses with status 422
 * where that record is not found.
 */
import { domainProof } from '../../common/shop/settings'
import { resolver } from '../http/callOutside'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'

type Dns = Pick<Ground, 'resolveTxt'>

/** Whoever can write into the domain's records owns it: otherwise any business could take the address of another. */
export async function isProved(
  { resolveTxt = name => resolver.resolveTxt(name) }: Dns,
  domain: string,
  businessId: number,
): Promise<boolean> {
  const { name, value } = domainProof(domain, businessId)
  // A failed lookup counts as no records, so the domain is then unproved.
  const records = await resolveTxt(name).catch(() => [])
  // One TXT record comes as a list of pieces, joined here before the comparison.
  return records.some(parts => parts.join('').trim() === value)
}

export async function requireProof(dns: Dns, domain: string, businessId: number): Promise<void> {
  const { name, value } = domainProof(domain, businessId)
  if (!(await isProved(dns, domain, businessId)))
    throw new Refusal(
      422,
      `This domain is not yet known to be yours. Add a TXT record "${name}" with the value "${value}" where you manage the domain, and save again in some minutes.`,
    )
}
