/*
 * Draws the middle of a storefront section, picked by the section's type: a product collection,
 * link tiles, one photo, a gallery or a video. The section holds what the owner has set, while the
 * page carries the data, callbacks and editing flag that all sections share. Photos and videos go
 * through resolveShopMediaUrl first, and an address that gives nothing usable leads to a
 * placeholder. The hero's picture is exported separately, with drawn art standing in until there
 * is a photo.
 */
import { useMemo } from 'react'
import { buildCollectionGroups } from '../../../common/shop/design/collectionGroups'
import { chosen, type ShopDesignSection } from '../../../common/shop/design/design'
import { resolveShopMediaUrl } from '../../../common/shop/design/links'
import { ProductCollection } from './ProductCollection'
import type { CardProduct, SectionProps } from './storefront'

const MOST_TILES = 30

/** What stands between the texts of a section and its button. */
export function SectionContent<Product extends CardProduct>(props: SectionProps<Product>) {
  const { section } = props
  if (section.type === 'products') return <ProductCollection {...props} />
  if (section.type === 'collections') return <LinkTiles {...props} />
  if (section.type === 'image') return <Photo section={section} />
  if (section.type === 'gallery') return <Gallery section={section} />
  if (section.type === 'video') return <Video section={section} />
  // A section of another type has only its own texts and button, so nothing goes between them.
  return null
}

export function HeroMedia<Product extends CardProduct>({ section, page }: SectionProps<Product>) {
  const photo = resolveShopMediaUrl(section.image)
  return (
    <div className="sf-hero-media">
      {photo ? (
        <img src={photo} alt={section.alt} loading="lazy" />
      ) : (
        <div className="sf-art" role="img" aria-label="Add your own hero photo">
          <i />
          <i />
          <i />
          <span>{page.store?.shop_name || 'YOUR NEXT FAVOURITE'}</span>
        </div>
      )}
    </div>
  )
}

function LinkTiles<Product extends CardProduct>({ section, page }: SectionProps<Product>) {
  const { groups, products, editing } = page
  const kind = chosen(section, 'groupBy')
  // Groups that were handed in win for each kind separately. Only a missing kind is gathered from
  // the products: an empty list counts as an answer and leads to the empty text below.
  const entries = useMemo(
    () => groups?.[kind] ?? buildCollectionGroups(products ?? [], kind),
    [groups, products, kind],
  )
  if (entries.length === 0) {
    return (
      <p className="sf-empty">
        {editing
          ? 'Your visible products’ categories, brands or tags will appear here.'
          : 'Collections coming soon.'}
      </p>
    )
  }
  // At most 30 tiles are drawn and later entries are left out. Places count from 0, so the first
  // tile reads 01 and the tenth 10. While editing, the tiles are disabled, so a click cannot lead
  // out of the design.
  return (
    <div className="sf-grid">
      {entries.slice(0, MOST_TILES).map(({ id, name }, place) => (
        <button
          key={id}
          type="button"
          className="sf-tile"
          disabled={editing}
          onClick={() => page.onBrowse?.(kind, id)}
        >
          <small>{String(place + 1).padStart(2, '0')}</small>
          <strong>{name}</strong>
          <span aria-hidden>↗</span>
        </button>
      ))}
    </div>
  )
}

function Photo({ section }: { section: ShopDesignSection }) {
  const photo = resolveShopMediaUrl(section.image)
  if (!photo) return <p className="sf-empty">Add a photo</p>
  return <img className="sf-photo" src={photo} alt={section.alt || section.title} loading="lazy" />
}

function Gallery({ section }: { section: ShopDesignSection }) {
  // Unusable addresses are dropped before the photos are numbered. Of three addresses with a bad
  // second one, two photos remain, and their alt texts end in 1 and 2.
  const photos = section.images.map(address => resolveShopMediaUrl(address)).filter(Boolean)
  if (photos.length === 0) return <p className="sf-empty">Add photos to your gallery</p>
  return (
    <div className="sf-grid sf-gallery">
      {photos.map((photo, place) => (
        <img key={place} src={photo} alt={`${section.alt || section.title} ${place + 1}`} loading="lazy" />
      ))}
    </div>
  )
}

function Video({ section }: { section: ShopDesignSection }) {
  const video = resolveShopMediaUrl(section.video)
  if (!video) return <p className="sf-empty">Add an MP4 or WebM video</p>
  // With preload off, the browser is asked to fetch none of the video before it is played, so the
  // poster is what shoppers see first. An empty poster address becomes undefined, which leaves the
  // attribute out.
  return (
    // biome-ignore lint/a11y/useMediaCaption: the owner uploads a video and nothing else
    <video
      className="sf-video"
      src={video}
      poster={resolveShopMediaUrl(section.image) || undefined}
      controls
      playsInline
      preload="none"
      aria-label={section.title || 'Store video'}
    />
  )
}
