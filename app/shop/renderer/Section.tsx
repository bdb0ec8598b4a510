/*
 * Draws one section of a shop design, for visitors and for the owner editing it. Settings reach
 * the stylesheet as data attributes and CSS variables, while the section's type decides the
 * arrangement: a hero sets words beside media, a spacer has no content, and others stack words,
 * content and button. When editing, a press selects the section, texts can be typed in place and
 * upload buttons may appear. Changes are reported through the page's callbacks with the section's
 * id; nothing is stored here.
 */
import {
  chosen,
  type MediaField,
  MOST_GALLERY_PHOTOS,
  SECTION_TYPE_LABELS,
  type ShopDesignSection,
} from '../../../common/shop/design/design'
import { sanitizeDesignLink } from '../../../common/shop/design/links'
import { cssVariables } from './cssVariables'
import { EditableText } from './EditableText'
import { HeroMedia, SectionContent } from './SectionContent'
import type { CardProduct, SectionProps } from './storefront'

/**
 * Brings any typed number to a whole count from 1 to 12: 0 becomes 1, 2.5 becomes 3 and 20 becomes
 * 12.
 */
const wholeColumns = (count: number) => Math.min(12, Math.max(1, Math.round(count)))

export function Section<Product extends CardProduct>(props: SectionProps<Product>) {
  const { section, page } = props
  const label = SECTION_TYPE_LABELS[section.type] + (section.mobileHidden ? ' · Hidden on phones' : '')
  // The label button has no handler of its own: its click, also one from the keyboard, bubbles up
  // to the section and selects it there.
  const select = page.editing ? () => page.onSelect?.(section.id) : undefined
  // The on-off attributes are an empty string or undefined. React leaves out an undefined
  // attribute, so a style rule can test for mere presence; false would be written out as the text
  // "false" and still match.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the keyboard has the label inside
    <section
      id={`section-${section.id}`}
      className="sf-section"
      data-type={section.type}
      data-layout={chosen(section, 'layout')}
      data-align={chosen(section, 'align')}
      data-filled={section.background ? '' : undefined}
      data-phone-hidden={section.mobileHidden ? '' : undefined}
      data-photo-first={section.mobileImageFirst ? '' : undefined}
      data-editable={page.editing ? '' : undefined}
      data-selected={page.editing && page.selectedId === section.id ? '' : undefined}
      style={cssVariables({
        fill: section.background || 'transparent',
        ink: section.foreground || page.design.theme.text,
        'wide-padding': `${section.padding}px`,
        'phone-padding': `${section.mobilePadding}px`,
        'wide-columns': wholeColumns(section.columns),
        'phone-columns': wholeColumns(section.mobileColumns),
        fit: chosen(section, 'imageFit'),
        focus: chosen(section, 'imagePosition'),
      })}
      onClick={select}
    >
      {page.editing && (
        <button
          type="button"
          className="sf-label"
          aria-label={`Edit ${section.title || section.type} (${label})`}
        >
          {label}
        </button>
      )}
      {section.type === 'hero' ? (
        <div className="sf-hero">
          <div className="sf-words">
            <Texts {...props} />
            <CallToAction {...props} />
          </div>
          <HeroMedia {...props} />
        </div>
      ) : (
        section.type !== 'spacer' && (
          <>
            <div className="sf-words">
              <Texts {...props} />
            </div>
            <SectionContent {...props} />
            <CallToAction {...props} />
          </>
        )
      )}
      {page.editing && page.onUploadMedia && <MediaButtons {...props} />}
    </section>
  )
}

function Texts<Product extends CardProduct>({ section, page }: SectionProps<Product>) {
  const isHero = section.type === 'hero'
  // An empty text is normally left out. A hero being edited draws its empty ones too, so that the
  // owner has a place to type. Each change is reported as a patch holding just that field.
  const text = (field: 'eyebrow' | 'title' | 'text', as: 'h1' | 'h2' | 'p') =>
    (section[field] || (isHero && page.editing)) && (
      <EditableText
        as={as}
        className={`sf-${field}`}
        value={section[field]}
        editing={page.editing}
        onChange={typed => page.onEdit?.(section.id, { [field]: typed })}
      />
    )
  // Only a hero's title is an h1; the other sections use h2 below it.
  return (
    <>
      {text('eyebrow', 'p')}
      {text('title', isHero ? 'h1' : 'h2')}
      {text('text', 'p')}
    </>
  )
}

/**
 * Without button text there is nothing to draw. The checks run in order: while editing, a plain
 * span takes the button's place so that a press can't leave the page.
 */
function CallToAction<Product extends CardProduct>({ section, page }: SectionProps<Product>) {
  if (!section.button) return null
  const label = `${section.button} ↗`
  if (page.editing) return <span className="sf-button">{label}</span>
  // This one link is handled inside the page: it opens the whole catalogue, with no filter,
  // through onBrowse.
  if (section.link === '#catalog') {
    return (
      <button type="button" className="sf-button" onClick={() => page.onBrowse?.('all', '')}>
        {label}
      </button>
    )
  }
  // Links from the design go through the sanitiser before they reach href. If it returns nothing
  // usable, the whole button is dropped rather than drawn without a target.
  const address = sanitizeDesignLink(section.link)
  if (!address) return null
  return (
    <a className="sf-button" href={address} rel="noreferrer noopener">
      {label}
    </a>
  )
}

/**
 * Pairs each field that can be uploaded with its button text: an image section with a photo says
 * "Replace photo", one without says "Upload photo". A video's poster is kept in the image field.
 * Types not named here get no buttons.
 */
function mediaButtonsOf({ type, image, video }: ShopDesignSection): [MediaField, string][] {
  const verb = (address: string) => (address ? 'Replace' : 'Upload')
  if (type === 'gallery') return [['images', 'Add gallery photos']]
  if (type === 'hero' || type === 'image') return [['image', `${verb(image)} photo`]]
  if (type !== 'video') return []
  return [
    ['video', `${verb(video)} video`],
    ['image', `${verb(image)} poster`],
  ]
}

/**
 * A running upload disables all the buttons. A full gallery disables only the one that adds
 * photos.
 */
function MediaButtons<Product extends CardProduct>({ section, page }: SectionProps<Product>) {
  return (
    <div className="sf-media-buttons">
      {mediaButtonsOf(section).map(([field, label]) => (
        <button
          key={field}
          type="button"
          disabled={page.mediaBusy || (field === 'images' && section.images.length >= MOST_GALLERY_PHOTOS)}
          onClick={event => {
            // Otherwise the click would bubble up to the section and select it as well.
            event.stopPropagation()
            page.onUploadMedia?.(section.id, field)
          }}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
