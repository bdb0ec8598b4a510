/*
 * Publishes a caption with its photos to Facebook, Instagram or both. The input is checked and the
 * photo addresses completed first, so a bad post throws before anything is sent. After that the
 * targets run one after the other, and a refusal becomes the result of its own target. The two
 * posters differ in their steps, but both give the id of the post, which counts as the proof that
 * it was made.
 */
import { setTimeout } from 'node:timers/promises'
import type { MetaPublishResult, PostTarget } from '../../common/social/answers'
import { Refusal } from '../http/refusal'
import { reasonOf } from './graph'
import type { Link } from './social'

interface Post {
  caption: string
  photos: string[]
}

async function postToFacebook({ asPage, page_id }: Link, { caption, photos }: Post) {
  const addPhoto = (fields: object) =>
    asPage.post<{ id?: string; post_id?: string }>(`${page_id}/photos`, fields)
  // A single photo is itself the post and carries the caption. post_id names the post and is
  // preferred to the id of the photo.
  if (photos.length === 1) {
    const { post_id, id } = await addPhoto({ url: photos[0], caption })
    return post_id ?? id
  }
  // Several photos are uploaded unpublished and then hung on one feed post, in the order given.
  // Without photos the spread of false adds nothing, and a post of text remains.
  const added = await Promise.all(photos.map(url => addPhoto({ url, published: false })))
  const attached = added.length > 0 && { attached_media: added.map(({ id }) => ({ media_fbid: id })) }
  return (await asPage.post(`${page_id}/feed`, { message: caption, ...attached })).id
}

async function postToInstagram(link: Link, { caption, photos }: Post) {
  const { asPage, instagram_business_account_id: account } = link
  if (!account) throw new Refusal(409, 'This Page has no professional Instagram account.')
  if (photos.length === 0) throw new Refusal(422, 'Instagram needs a photo.')

  /** The service fetches the photo by itself, and can use it only then. */
  async function prepare(fields: object) {
    const { id } = await asPage.post(`${account}/media`, fields)
    // Asks up to 15 times, a second apart, and stops at any state other than IN_PROGRESS. The id
    // is given back in each case, and the publishing call has the last word.
    for (let tries = 0; tries < 15; tries++) {
      const { status_code } = await asPage.get<{ status_code?: string }>(`${id}`, { fields: 'status_code' })
      if (status_code !== 'IN_PROGRESS') break
      await setTimeout(1000)
    }
    return id
  }
  const prepareAll = () =>
    Promise.all(photos.map(image_url => prepare({ image_url, is_carousel_item: true })))
  // One photo is prepared directly. For several, each child must be ready first, because the
  // carousel is made from their ids; the caption belongs to the carousel alone.
  const creation_id = await prepare(
    photos.length === 1
      ? { image_url: photos[0], caption }
      : { media_type: 'CAROUSEL', children: await prepareAll(), caption },
  )
  return (await asPage.post(`${account}/media_publish`, { creation_id })).id
}

const POSTERS = { facebook: postToFacebook, instagram: postToInstagram }

/** Each target has its own outcome: one may take what the other refuses. */
export async function publish(link: Link, targets: PostTarget[], post: Post): Promise<MetaPublishResult> {
  // A path of our own such as "/uploads/a.jpg" gets the public origin in front, which must happen
  // before the check below. An empty list passes that check, so a post may be text alone.
  const photos = post.photos
    .map(photo => photo.trim())
    .filter(Boolean)
    .map(photo => (photo.startsWith('/') ? link.publicOrigin + photo : photo))
  if (!photos.every(photo => /^https?:\/\//i.test(photo)))
    throw new Refusal(422, 'A photo needs a public address that begins with https://.')
  if (photos.length === 0 && !post.caption.trim()) throw new Refusal(422, 'Write the post first.')

  const result: MetaPublishResult = {}
  // The Set posts only once to a target that is named twice.
  for (const target of new Set(targets)) {
    try {
      const id = await POSTERS[target](link, { ...post, photos })
      result[target] = id ? { ok: true, id } : { ok: false, error: 'Meta did not confirm the post.' }
    } catch (error) {
      // Only a Refusal becomes an outcome; reasonOf throws any other fault out of publish.
      result[target] = { ok: false, error: reasonOf(error) }
    }
  }
  return result
}
