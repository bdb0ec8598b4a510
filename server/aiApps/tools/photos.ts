/*
 * Lets an AI app change the main photo of a product, which is the first entry of its
 * `product_images`. `replace_product_photo` moves a photo that the product already has to the
 * front, and fetches the address from the web only if it is not among them.
 * `create_photo_upload_link` gives out a link with a secret token and stores the digest of it
 * beside the product and person. `storePhoto` takes the bytes of a picture, checks and stores
 * them, and is exported for other callers too.
 */
import { z } from 'zod'
import { MCP_PHOTO_MAX_BYTES, PHOTO_TYPES } from '../../../common/aiApps/consent'
import { NO_PICTURE, pictureTypeOf } from '../../../common/pictures/pictureType'
import { readStoredJson } from '../../../common/text/storedJson'
import { requireRight } from '../../accounts/rights'
import { digestOf } from '../../accounts/sessions'
import { type Answering, answererOf } from '../../http/addressLimit'
import type { FetchPublic } from '../../http/callOutside'
import { fetchPublic } from '../../http/fetchPublic'
import { countFile } from '../../http/fileAllowance'
import { Refusal } from '../../http/refusal'
import { turnsOfEach } from '../../http/turns'
import { storePicture } from '../../pictures/storePicture'
import { newSecret } from '../grants'
import { id, type Toolbox } from './toolbox'
import { requireProduct, type Writer, writeAt } from './workplace'

/**
 * Stored images that do not read as a list count as none, so callers can spread or search the
 * result without a test.
 */
async function photosOf({ records, place }: Writer, productId: number): Promise<unknown[]> {
  const photos = readStoredJson((await requireProduct(records, place, productId)).product_images)
  return Array.isArray(photos) ? photos : []
}

/** Takes the place of the product's first photo; its others stay. */
export async function storePhoto(writer: Writer, giver: Answering, productId: number, bytes: unknown) {
  // The type is told from the bytes themselves and not from a header or the address. What is no
  // byte array or no accepted type is refused before it counts against the giver's allowance.
  if (!(bytes instanceof Uint8Array && PHOTO_TYPES.includes(pictureTypeOf(bytes)?.type ?? '')))
    throw new Refusal(415, NO_PICTURE)
  countFile(giver, bytes.length)
  // Leaves out the first photo: `[a, b, c]` becomes `[new, b, c]`, and a product without photos
  // gets just the new one.
  const [, ...others] = await photosOf(writer, productId)
  const { url } = await storePicture(writer.records, writer.place.business_id, 'product', bytes)
  await writer.update('products', productId, { product_images: [url, ...others] })
  return { image_url: url }
}

/** Picture hosts turn away a caller without a name, and some choose the type by what he accepts. */
const ASKING = { 'user-agent': 'Tavro', accept: PHOTO_TYPES.join() }

async function fetchPhoto(address: string, fetch: FetchPublic = fetchPublic): Promise<Buffer> {
  try {
    const { status, body } = await fetch(address, { headers: ASKING, mostBytes: MCP_PHOTO_MAX_BYTES })
    // Any other status falls through to the same refusal as a failed call, so the app cannot tell
    // the two apart.
    if (status === 200) return body
  } catch {
    // Why it failed would tell a stranger what lies in this server's network.
  }
  throw new Refusal(
    422,
    'This picture could not be fetched. It needs a public https address and less than 6 MB.',
  )
}

/** Each waits in memory until it is stored. */
const takeTurn = turnsOfEach(3)

export function offerPhotos({ offer, origin, grant }: Toolbox): void {
  offer('replace_product_photo', {
    about:
      'Replaces the main photo of a product with another of its product_images, or with a picture from the web.',
    does: 'changes',
    takes: { product_id: id, image_url: z.string().max(2000) },
    async run({ product_id, image_url }, at) {
      requireRight(at.member, 'products', 'edit')
      // This first pass needs no download. It gives false if the address is not among the photos
      // of the product, and only then is the web asked.
      const wasSaved = await writeAt(at, async writer => {
        const photos = await photosOf(writer, product_id)
        if (!photos.includes(image_url)) return false
        // The chosen photo goes to the front and the `Set` drops its second occurrence: `c` out of
        // `[a, b, c]` gives `[c, a, b]`.
        return writer.update('products', product_id, { product_images: [...new Set([image_url, ...photos])] })
      })
      if (wasSaved) return { image_url }
      // The picture is fetched between two calls of `writeAt` and not inside one, so a slow host
      // does not hold up a write. The photos may change meanwhile, which is why `storePhoto` reads
      // them again.
      return takeTurn(String(answererOf(grant.person)), async () => {
        const bytes = await fetchPhoto(image_url, at.fetchPublic)
        return writeAt(at, writer => storePhoto(writer, grant.person, product_id, bytes))
      })
    },
  })

  offer('create_photo_upload_link', {
    about:
      'Gives a link at which the user uploads a new main photo for a product. It serves once, for ten minutes.',
    does: 'changes',
    takes: { product_id: id },
    async run({ product_id }, { database, place, member, personId }) {
      requireRight(member, 'products', 'edit')
      // Tested before a token is made, so that no link is stored for a product this place does not
      // have.
      await requireProduct(database, place, product_id)
      const token = newSecret()
      // Links that have run out are cleared along the way. The insert names no `expires_at`, so
      // the time limit is set by the database and not here.
      await database.query(
        `with expired as (delete from ai_photo_links where expires_at < now())
         insert into ai_photo_links (business_id, branch_id, digest, person_id, product_id) values ($1, $2, $3, $4, $5)`,
        [place.business_id, place.branch_id, digestOf(token), personId, product_id],
      )
      return { upload_url: `${origin}/app/?mcp_product_image=${token}` }
    },
  })
}
