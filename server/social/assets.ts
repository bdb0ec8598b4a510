/*
 * Finds out what a signed-in Facebook account can manage and links the chosen parts to a business.
 * readReach collects pages, catalogs and WhatsApp accounts together with their tokens, and
 * linkAssets accepts a choice only if it is found in that Reach. The WhatsApp account is
 * subscribed before the link is saved, so a failed subscription leaves no new link behind.
 */
import { z } from 'zod'
import type { MetaOAuthAssets } from '../../common/social/answers'
import { Refusal } from '../http/refusal'
import { GraphRefusal, metaGraph } from './graph'
import type { Social } from './social'

/** What one signed-in account can choose from. The tokens lie beside the part that is shown. */
export interface Reach {
  /**
   * Only this part is meant to be shown; the two token fields beside it stay on the server.
   */
  assets: MetaOAuthAssets
  userToken: string
  /**
   * Keyed by page id, so that linkAssets can pick the token of the chosen page.
   */
  pageTokens: Record<string, string>
}

interface Named {
  id: string
  name?: string
}
type Page = Named & { access_token: string; instagram_business_account?: { id: string; username?: string } }
type Waba = Named & { phone_numbers?: { data?: MetaOAuthAssets['wabas'][number]['phones'] } }

export async function readReach(social: Social, userToken: string): Promise<Reach> {
  const graph = metaGraph(social.settings(), userToken)

  /** Whoever has withheld one permission can still link the rest. */
  async function owned<Row>(edge: string, fields: string): Promise<Row[]> {
    try {
      // Asks for the edge nested within each business, so one list call covers them all. A
      // business without that edge adds nothing: two catalogs in one and none in the other give
      // two rows.
      const owners = await graph.list<Record<string, { data?: Row[] }>>('me/businesses', `${edge}{${fields}}`)
      return owners.flatMap(owner => owner[edge]?.data ?? [])
    } catch (error) {
      // Only a refusal by the Graph API becomes an empty list. Other errors go on, so that a
      // failed connection does not look like an account that owns nothing.
      if (error instanceof GraphRefusal) return []
      throw error
    }
  }
  // The pages are not wrapped in owned: without them nothing can be linked, so a refusal there
  // ends the whole reading.
  const [pages, catalogs, wabas] = await Promise.all([
    graph.list<Page>('me/accounts', 'id,name,access_token,instagram_business_account{id,username}'),
    owned<Named>('owned_product_catalogs', 'id,name'),
    owned<Waba>('owned_whatsapp_business_accounts', 'id,name,phone_numbers{id,display_phone_number}'),
  ])
  // The shown assets are built field by field, which keeps each page's access_token out of them.
  return {
    userToken,
    pageTokens: Object.fromEntries(pages.map(page => [page.id, page.access_token])),
    assets: {
      accounts: pages.map(({ id, name, instagram_business_account: instagram }) => ({
        page_id: id,
        page_name: name,
        instagram_business_account_id: instagram?.id,
        instagram_username: instagram?.username,
      })),
      catalogs: catalogs.map(({ id, name }) => ({ id, name })),
      wabas: wabas.map(({ id, name, phone_numbers }) => ({
        waba_id: id,
        waba_name: name,
        phones: (phone_numbers?.data ?? []).map(({ id, display_phone_number }) => ({
          id,
          display_phone_number,
        })),
      })),
    },
  }
}

/**
 * Null, missing and empty all mean that nothing was chosen, as linkAssets only asks whether there
 * is a value.
 */
const optionalId = z.string().nullish()
export const assetChoice = z.object({
  page_id: z.string().min(1, 'Choose a Facebook Page first.'),
  catalog_id: optionalId,
  waba_id: optionalId,
  phone_number_id: optionalId,
})

/** Only from what the account can reach: with another's number, a business would read his customers' messages. */
export async function linkAssets(
  social: Social,
  businessId: number,
  { assets, userToken, pageTokens }: Reach,
  choice: z.infer<typeof assetChoice>,
) {
  const page = assets.accounts.find(one => one.page_id === choice.page_id)
  const catalog = assets.catalogs.find(one => one.id === choice.catalog_id)
  const waba = assets.wabas.find(one => one.waba_id === choice.waba_id)
  // If no number was chosen, the first of the account is taken; an account without numbers leaves
  // it undefined, which is stored as null.
  const phone = waba?.phones.find(one => one.id === choice.phone_number_id) ?? waba?.phones[0]
  // A catalog or WhatsApp account may be left out, but one that was chosen and not found refuses
  // the whole choice, before anything is sent or saved.
  if (!page || (choice.catalog_id && !catalog) || (choice.waba_id && !waba))
    throw new Refusal(403, 'This Facebook account does not manage what was chosen. Please choose again.')

  // Without this, no message of a customer would arrive.
  if (waba) await metaGraph(social.settings(), userToken).post(`${waba.waba_id}/subscribed_apps`)
  // Parts that were not chosen are written as null, and a page without a name goes by its id.
  const linked = {
    page_id: page.page_id,
    page_name: page.page_name ?? page.page_id,
    instagram_business_account_id: page.instagram_business_account_id ?? null,
    catalog_id: catalog?.id ?? null,
    waba_id: waba?.waba_id ?? null,
    phone_number_id: phone?.id ?? null,
    display_phone: phone?.display_phone_number ?? null,
  }
  // The page's token is taken from the Reach by the id that was checked above, not from the
  // request.
  await social.saveLink(businessId, linked, { user: userToken, page: pageTokens[page.page_id] ?? '' })
  return { success: true, page_name: linked.page_name }
}
