/*
 * Draws the media fields of a section: one photo, poster or video in MediaField, and a list of
 * photos in GalleryField. Both accept files, which go through the studio's pickMedia, and typed
 * addresses, which go straight to editSection. Either way the result is an address in the section,
 * so the fields show it without keeping a copy. The one exception is the gallery's text while it
 * is being typed.
 */
import { useState } from 'react'
import { MOST_GALLERY_PHOTOS, type ShopDesignSection } from '../../../../../common/shop/design/design'
import { resolveShopMediaUrl } from '../../../../../common/shop/design/links'
import { Button } from '../../../../ui/controls/Button'
import { TextArea } from '../../../../ui/form/TextArea'
import { TextField } from '../../../../ui/form/TextField'
import { Thumbnail } from '../../../../ui/pictures/Thumbnails'
import { useStudio } from '../useStudio'
import { FoldOut } from './fields'

const PHOTOS = 'JPG, PNG or WebP · up to 10 MB.'
/**
 * Photo and poster both use the field 'image' and differ only in their texts. A section has one
 * such address, so replacing the poster replaces its photo too.
 */
const MEDIA = {
  photo: {
    field: 'image',
    title: 'Photo',
    selected: 'Selected photo',
    takes: PHOTOS,
    link: 'Use a photo link',
    address: 'Photo URL',
  },
  poster: {
    field: 'image',
    title: 'Video poster',
    selected: 'Selected video poster',
    takes: PHOTOS,
    link: 'Use a photo link',
    address: 'Poster URL',
  },
  video: {
    field: 'video',
    title: 'Video',
    selected: 'Video added. Play it in Live preview.',
    takes: 'MP4 or WebM · up to 40 MB.',
    link: 'Use a video link',
    address: 'Video URL',
  },
} as const

export function MediaField({ section, noun }: { section: ShopDesignSection; noun: keyof typeof MEDIA }) {
  const { studio } = useStudio()
  const { field, title, selected, takes, link, address } = MEDIA[noun]
  const value = section[field]
  // False for a video, which gets a line of text instead of a thumbnail.
  const picture = field === 'image' && resolveShopMediaUrl(value)
  // The key comes from MEDIA, so one function serves both fields. An empty string removes the
  // address.
  const setValue = (text: string) => studio.editSection(section.id, { [field]: text })
  return (
    <div className="grid grid-cols-1 gap-2 rounded-control border border-line p-2.5">
      <h4 className="text-sm font-semibold">{title}</h4>
      {picture && <Thumbnail address={picture} name={selected} className="h-28 w-full rounded-small" />}
      {field === 'video' && value && <p className="text-sm">{selected}</p>}
      <Button variant="quiet" onClick={() => studio.pickMedia(section.id, field)}>
        {value ? 'Replace' : 'Upload'} {noun}
      </Button>
      <p className="text-xs text-muted">Choose from your phone or computer. {takes}</p>
      {value && (
        <Button variant="ghost" onClick={() => setValue('')}>
          Remove {noun}
        </Button>
      )}
      <FoldOut title={link}>
        <TextField label={address} inputMode="url" value={value} onChange={setValue} />
      </FoldOut>
    </div>
  )
}

export function GalleryField({ section: { id, images } }: { section: ShopDesignSection }) {
  const { studio } = useStudio()
  /** While it is typed into: the list has no empty line, so a new one could never be begun. */
  const [typed, setTyped] = useState<string | null>(null)
  // Replaces the whole list, so callers pass every photo that should remain.
  const setImages = (images: string[]) => studio.editSection(id, { images })
  // Photos are told apart by place, not address, because the same address may occur twice.
  // Removing the third of "/a.png", "/b.png", "/a.png" keeps the first two. The upload button is
  // disabled once the gallery is full. Leaving the text area sets typed back to null, and it shows
  // the stored list again.
  return (
    <div className="grid grid-cols-1 gap-2 rounded-control border border-line p-2.5">
      <h4 className="flex justify-between text-sm font-semibold">
        Gallery photos{' '}
        <span className="font-normal text-muted">{`${images.length}/${MOST_GALLERY_PHOTOS}`}</span>
      </h4>
      <Button
        variant="quiet"
        disabled={images.length >= MOST_GALLERY_PHOTOS}
        onClick={() => studio.pickMedia(id, 'images')}
      >
        Add gallery photos
      </Button>
      <p className="text-xs text-muted">
        Choose several photos from your phone or computer. JPG, PNG or WebP · up to 10 MB each.
      </p>
      <ul className="grid grid-cols-3 gap-2 empty:hidden">
        {images.map((address, place) => (
          <li key={place} className="grid justify-items-center">
            <Thumbnail
              address={resolveShopMediaUrl(address)}
              name={`Gallery photo ${place + 1}`}
              className="aspect-square w-full rounded-small"
            />
            <Button
              variant="ghost"
              size="sm"
              aria-label={`Remove gallery photo ${place + 1}`}
              onClick={() => setImages(images.filter((_, at) => at !== place))}
            >
              Remove
            </Button>
          </li>
        ))}
      </ul>
      <FoldOut title="Use photo links">
        <TextArea
          label="Photo URLs (one per line, up to 12)"
          rows={4}
          value={typed ?? images.join('\n')}
          onBlur={() => setTyped(null)}
          onChange={text => {
            // The raw text is kept beside the parsed list. After "/a.png" and a line break, the
            // list still holds one address, while the text area shows the new empty line.
            setTyped(text)
            // Empty lines are dropped before the limit is applied, so they use up no places. A
            // thirteenth address stays visible while typing but is not stored, and it disappears
            // when the text area is left.
            setImages(text.split('\n').filter(Boolean).slice(0, MOST_GALLERY_PHOTOS))
          }}
        />
      </FoldOut>
    </div>
  )
}
