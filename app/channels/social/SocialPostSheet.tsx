/*
 * Shows the sheet that sends one product to a channel: into the catalog for WhatsApp, as a post
 * for the others. Photos come from the product and from uploads made in the sheet, and each can be
 * left out by a tap. The form holds the description, the uploads and the left-out addresses, while
 * the photo list is worked out from them at each render. Uploading and AI writing run as separate
 * tasks beside the form, and saving hands the result to `sendProduct`.
 */
import { formatQuantity } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { CHANNEL_NAMES, type Channel, isOnChannel } from '../../../common/social/answers'
import { publicImageUrl } from '../../../common/social/publicImageUrl'
import type { Product } from '../../data/products/product'
import { getProductImageUrls } from '../../data/products/productImageUrls'
import { pickFiles } from '../../foundation/pickFiles'
import { shrinkPicture } from '../../foundation/pictures/shrinkPicture'
import { uploadPicture } from '../../foundation/pictures/uploadPicture'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { check } from '../../ui/controls/icons'
import { FormDialog } from '../../ui/form/FormDialog'
import { Message } from '../../ui/form/Message'
import { TextArea } from '../../ui/form/TextArea'
import { useForm } from '../../ui/form/useForm'
import { useTask } from '../../ui/form/useTask'
import { Picture } from '../../ui/pictures/Picture'
import { dotted, Hint } from './parts'
import { formatPostPrice, sendProduct, stockOf, titleOf, writeDescription } from './sendProduct'

interface SheetProps {
  channel: Channel
  /** As it is stored now: a photo that another device adds meanwhile is kept. */
  product: Product
  /**
   * Base that `publicImageUrl` uses to turn a stored photo address into the one sent to the
   * channel.
   */
  publicOrigin: string
  onClose: () => void
}

export function SocialPostSheet({ channel, product, publicOrigin, onClose }: SheetProps) {
  const isCatalog = channel === 'whatsapp'
  // Two tasks, so that adding photos and writing text each have their own busy button and show a
  // fault in their own section.
  const adding = useTask()
  const writing = useTask()
  // Photos are recorded by exclusion: `leftOut` starts empty, so the product's photos and each new
  // upload begin selected without further bookkeeping.
  const form = useForm<{ description: string; uploads: string[]; leftOut: string[] }>({
    initial: { description: String(product.description ?? '').trim(), uploads: [], leftOut: [] },
    check: values => ({
      description: !values.description.trim() && 'Write a description, or tap AI description.',
    }),
    failure: 'Nothing was sent',
    save({ description, uploads, leftOut }): Promise<void> {
      // Faults from adding or writing are out of date once the user sends, so they are cleared
      // before the sending can show its own.
      for (const task of [adding, writing]) task.setFault('')
      // The order follows `photos`, not the order of taps. With A, B and C shown and A left out, B
      // and C are sent and B is the first, which counts as the catalog photo.
      const chosen = photos.filter(({ url }) => !leftOut.includes(url)).map(({ url }) => url)
      // Only posts need a selected photo; a catalog entry may go out with none selected, though
      // the sheet's save button still requires that at least one is listed.
      if (!isCatalog && chosen.length === 0) throw new Refusal('Choose at least one photo to post.')
      // All uploads are passed on, even those left out of this post, because new photos are also
      // saved on the product.
      return sendProduct(product, channel, { description: description.trim(), uploads, photos: chosen })
    },
  })
  const { description, uploads, leftOut } = form.values
  // Product photos come first, then uploads. The `Set` drops repeated addresses, so a product with
  // `a` and `b` and an upload `b` gives two entries, and those for which no public address can be
  // made are removed. `save` reads this list too, but only runs after the render has set it.
  const photos = [...new Set([...getProductImageUrls(product), ...uploads])]
    .map(src => ({ src, url: publicImageUrl(src, publicOrigin) }))
    .filter(({ url }) => url)

  async function addPhotos() {
    const files = await pickFiles({ accept: 'image/*', multiple: true })
    // Collected in a copy, since `uploads` in this closure keeps its old value while the loop
    // runs; building on it each time would drop the photos added before.
    const added = [...uploads]
    await adding.run(async () => {
      // `accept` is only a hint to the file picker, so other file types can still arrive and are
      // skipped here.
      for (const file of files.filter(({ type }) => type.startsWith('image/'))) {
        added.push((await uploadPicture('product', await shrinkPicture(file))).url)
        // Set after each file rather than at the end: if the second of three uploads fails, the
        // first stays in the form and the third is not tried.
        form.set({ uploads: [...added] })
      }
    }, 'Could not add that photo')
  }
  // The present text goes along as input and is replaced by the answer; the text area is read-only
  // meanwhile, so no typing is lost to the replacement.
  const write = () =>
    writing.run(
      async () => form.set({ description: await writeDescription(product, description) }),
      'Could not write a description',
    )

  const stock = stockOf(product)
  // Depends on whether the product is on WhatsApp already, and is shown only when that is the
  // channel.
  const catalogLabel = isOnChannel(product, 'whatsapp') ? 'Update catalog' : 'Add to catalog'
  return (
    <FormDialog
      title={
        <>
          <span className="block text-sm font-normal text-muted">{CHANNEL_NAMES[channel]}</span>
          {titleOf(product)}
        </>
      }
      about={dotted(
        product.item_code || 'No item code',
        formatPostPrice(product.selling_price) || 'No price',
        stock > 0 ? `${formatQuantity(stock)} in stock` : 'Out of stock',
      )}
      saveLabel={isCatalog ? catalogLabel : `Post to ${CHANNEL_NAMES[channel]}`}
      busyLabel="Sending…"
      cannotSave={photos.length === 0 || adding.isBusy}
      {...{ form, onClose }}
    >
      <div className="flex items-center justify-between">
        <h3 className="font-semibold">Photos</h3>
        <Button variant="quiet" busy={adding.isBusy} onClick={addPhotos}>
          {adding.isBusy ? 'Adding…' : 'Add photos'}
        </Button>
      </div>
      <Message isFault>{adding.fault}</Message>
      <div className="flex flex-wrap gap-2">
        {photos.length === 0 && <p>No photos yet. Add one before you send this.</p>}
        {photos.map(({ src, url }, index) => {
          // Compared by public address, the same value that `save` filters on, while the button's
          // key and picture use the stored address.
          const isOn = !leftOut.includes(url)
          return (
            <button
              key={src}
              type="button"
              aria-label={`Photo ${index + 1}`}
              aria-pressed={isOn}
              className={classes(
                'relative overflow-hidden rounded-control border-2',
                isOn ? 'border-accent' : 'border-line',
              )}
              onClick={() =>
                form.set({ leftOut: isOn ? [...leftOut, url] : leftOut.filter(other => other !== url) })
              }
            >
              <Picture address={src} className={classes('size-20', !isOn && 'opacity-50')} />
              {isOn && (
                <Icon
                  of={check}
                  className="absolute top-0 right-0 rounded-bl-small bg-accent text-on-accent"
                />
              )}
            </button>
          )
        })}
      </div>
      <Hint>
        {isCatalog
          ? 'New photos are saved on this product. The first selected photo is the catalog photo.'
          : 'Tap a photo to include it. New photos are also saved on this product. The variant name is included in the post.'}
      </Hint>
      <div className="flex items-center justify-between">
        <h3 className="font-semibold">Description</h3>
        <Button variant="quiet" busy={writing.isBusy} onClick={write}>
          {writing.isBusy ? 'Writing…' : 'AI description'}
        </Button>
      </div>
      <Message isFault>{writing.fault}</Message>
      <TextArea
        label="Description"
        hideLabel
        rows={5}
        readOnly={writing.isBusy}
        placeholder="Describe the product. Use AI description if you want a draft."
        {...form.field('description')}
      />
    </FormDialog>
  )
}
