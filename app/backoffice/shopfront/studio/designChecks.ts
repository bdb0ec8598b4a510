/*
 * Turns away bad input before the studio acts on it: addresses before a save, media files before
 * an upload, and design files before an import. Each check throws a Refusal with a text for the
 * user, which the studio shows as its error.
 */
import { Refusal } from '../../../../common/refusal'
import {
  MEDIA_TOO_LARGE,
  type MediaField,
  MOST_GALLERY_PHOTOS,
  MOST_MEDIA_BYTES,
  MOST_SECTIONS,
  type ShopDesign,
  type ShopDesignSection,
} from '../../../../common/shop/design/design'
import { sanitizeDesignLink } from '../../../../common/shop/design/links'
import {
  isSection,
  isShopDesign,
  normalizeShopDesign,
} from '../../../../common/shop/design/normalizeShopDesign'

/** Saving would drop a bad address without a word. */
export function checkAddresses({ sections }: ShopDesign): void {
  for (const section of sections) {
    for (const field of ['image', 'video', 'link'] as const) {
      // Empty fields pass. Image and video are checked with true as the second argument, a link
      // with false.
      if (section[field] && !sanitizeDesignLink(section[field], field !== 'link')) {
        throw new Refusal(`Check the ${field} URL in “${section.title || section.type}”.`)
      }
    }
  }
  // Blank gallery entries are skipped, so they do not block a save.
  if (sections.some(({ images }) => images.some(photo => photo.trim() && !sanitizeDesignLink(photo, true)))) {
    throw new Refusal('Check the photo URLs in your gallery.')
  }
}

export function checkMediaFiles(
  files: readonly Pick<File, 'name' | 'size'>[],
  section: ShopDesignSection,
  field: MediaField,
): void {
  // Twelve allowed photos minus nine present leave room for three. A single image or video
  // replaces the old one, so room matters for the gallery only.
  const room = MOST_GALLERY_PHOTOS - section.images.length
  if (field === 'images' && files.length > room) {
    throw new Refusal(`Your gallery has room for ${room} more photos. Choose fewer files.`)
  }
  const isVideo = field === 'video'
  const endings = isVideo ? /\.(mp4|webm)$/i : /\.(jpe?g|png|webp)$/i
  // The ending of the name decides, in upper or lower case, so "a.JPG" passes. One unsuitable file
  // refuses the whole choice.
  if (!files.every(file => endings.test(file.name))) {
    throw new Refusal(isVideo ? 'Choose an MP4 or WebM video.' : 'Choose JPG, PNG or WebP photos.')
  }
  if (files.some(file => file.size > MOST_MEDIA_BYTES[isVideo ? 'video' : 'photo']))
    throw new Refusal(MEDIA_TOO_LARGE)
}

export async function readDesignFile(file: Blob): Promise<ShopDesign> {
  // The size is checked before the content is read into memory.
  if (file.size > 180_000) throw new Refusal('Choose a design JSON file smaller than 180 KB.')
  // Text that is not JSON becomes null, which fails the checks below and gets the same refusal as
  // any other wrong file.
  const value: unknown = await new Response(file).json().catch(() => null)
  const sections = isShopDesign(value) && value.sections
  if (!Array.isArray(sections) || sections.length > MOST_SECTIONS || !sections.every(isSection)) {
    throw new Refusal('Choose a Voruvovir Oviduv design export.')
  }
  return normalizeShopDesign(value)
}
