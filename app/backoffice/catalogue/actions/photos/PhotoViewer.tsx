/*
 * Shows a product's stored photos one at a time and lets those with editing rights add more or
 * have one enhanced. The steps of `useEnhancing` steer the whole dialog: title, body, footer and
 * what closing does all follow `state.step`. Adding and replacing run through one `useTask`, whose
 * busy state is joined with the enhancer's so that the buttons lock together. The photos come from
 * the live product, so the view follows once a write is stored.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { Product } from '../../../../data/products/product'
import { storedPhotosOf } from '../../../../data/products/productImageUrls'
import { saveProductPhoto } from '../../../../data/products/productListWrites'
import { pictureAddress } from '../../../../foundation/pictures/pictureAddress'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { IconButton } from '../../../../ui/controls/IconButton'
import { back, camera, flash, forward, upload } from '../../../../ui/controls/icons'
import { Message } from '../../../../ui/form/Message'
import { useTask } from '../../../../ui/form/useTask'
import { Dialog } from '../../../../ui/layers/Dialog'
import { showNotFound } from '../../../../ui/pictures/ImageViewerModal'
import { useProductRights } from '../../useProductRights'
import { Comparison } from './Comparison'
import { addPhotos, choosePhotos, PhotoCamera } from './PhotoCamera'
import { toBlob, useEnhancing } from './useEnhancing'

/** The photos of a product, to be browsed, added to and enhanced without opening its form. */
export function PhotoViewer({ product, onClose }: { product: Product; onClose: () => void }) {
  const { canEditProducts } = useProductRights()
  // Must not be empty, because the index below is a remainder by its length. `OfProduct` opens the
  // viewer only when there is a photo.
  const photos = storedPhotosOf(product)
  const [turns, setTurns] = useState(0)
  // Wraps round at both ends. With three photos, -1 % 3 is -1 in JavaScript, and adding 3 before
  // the second remainder gives 2, the last photo; a turn to 3 gives 0. It also keeps the index in
  // range when the number of photos shrinks.
  const index = ((turns % photos.length) + photos.length) % photos.length
  const address = pictureAddress('product', photos[index])
  // Not the address: that changes when the push has uploaded the very same photo.
  const { state, start, drop } = useEnhancing(product, address, `${index}/${photos.length}`)
  const [isCameraOpen, setCameraOpen] = useState(false)
  const task = useTask()
  const isBusy = task.isBusy || state.step === 'working'

  const enhanceButton = useRef<HTMLButtonElement>(null)
  // Remembers the step of the previous run, so that focus moves only on a return to 'idle' and not
  // when the viewer first opens.
  const stepBefore = useRef(state.step)
  useEffect(() => {
    // The buttons that had the focus have gone.
    if (state.step === 'idle' && stepBefore.current !== 'idle') enhanceButton.current?.focus()
    // Set after the comparison above. The other way round, the two steps would always be equal and
    // the focus would never return.
    stepBefore.current = state.step
  }, [state.step])

  async function uploadMore() {
    const files = await choosePhotos({ multiple: true })
    // Leaving the picker without a file keeps the current photo and any enhancement as they are.
    if (files.length === 0) return
    // Ends the enhancement before the list of photos changes, as its result belongs to the photo
    // now on show.
    drop()
    // Goes back to the first photo before the files are stored, so the view does not stay at an
    // old position while the list grows.
    setTurns(0)
    await task.run(() => addPhotos(product, files, 'Failed to upload image'))
  }

  function footer(): ReactNode {
    if (state.step === 'comparing') {
      // Passes the photo on show as the one to replace, which `addPhotos` leaves out when it adds.
      // `drop` runs only after the save, so a failure keeps the comparison open and the new image
      // can be tried again.
      const replace = () => saveProductPhoto(product, toBlob(state.result.dataUrl), photos[index]).then(drop)
      return (
        <>
          <Button key="keep" variant="ghost" disabled={isBusy} onClick={drop}>
            Cancel
          </Button>
          <Button key="use" autoFocus busy={isBusy} onClick={() => task.run(replace, 'Failed to save')}>
            {isBusy ? 'Saving…' : 'Use new image'}
          </Button>
        </>
      )
    }
    // Reached when `start` was called without a provider and there is a choice to make. The button
    // chosen calls `start` again with its provider.
    if (state.step === 'choosing') {
      return (
        <fieldset
          aria-label="Choose an image provider"
          className="flex flex-1 flex-wrap items-center justify-end gap-2"
        >
          <h3 className="mr-auto font-semibold max-sm:w-full">Choose an image provider</h3>
          {state.offer.providers.map((provider, at) => (
            <Button key={provider} variant="quiet" autoFocus={at === 0} onClick={() => start(provider)}>
              {provider === 'openai' ? 'OpenAI' : 'Gemini'}
            </Button>
          ))}
          <Button variant="ghost" onClick={drop}>
            Cancel
          </Button>
        </fieldset>
      )
    }
    // Without the right to edit, the viewer is for browsing only and has no footer.
    if (!canEditProducts) return null
    return (
      <div className="grid flex-1 grid-cols-2 gap-2 sm:flex sm:justify-end">
        <Button
          variant="quiet"
          title="Take a new photo"
          aria-label="Open camera"
          disabled={isBusy}
          onClick={() => setCameraOpen(true)}
        >
          <Icon of={camera} />
          Camera
        </Button>
        <Button
          variant="quiet"
          title="Upload more images"
          aria-label="Upload more images"
          disabled={isBusy}
          onClick={uploadMore}
        >
          <Icon of={upload} />
          Upload more
        </Button>
        <Button
          ref={enhanceButton}
          className="col-span-2"
          title="Remove the old background, add one that suits this product, arrange it, then compare before replacing"
          busy={isBusy}
          onClick={() => {
            // The message area prefers the task's fault, so an old upload error would otherwise
            // hide one from the enhancement. `start` is not awaited, since its progress is read
            // from `state`.
            task.setFault('')
            void start()
          }}
        >
          {!isBusy && <Icon of={flash} />}
          {isBusy ? 'Processing…' : 'Enhance photo'}
        </Button>
      </div>
    )
  }

  // While a provider is being chosen, closing is one step back to the photo. In the other steps it
  // closes the viewer.
  return (
    <Dialog
      size="lg"
      title={state.step === 'comparing' ? 'Compare product photos' : 'Product photo'}
      footer={footer()}
      onClose={state.step === 'choosing' ? drop : onClose}
    >
      <Message isFault>{task.fault || (state.step === 'idle' && state.fault)}</Message>
      {state.step === 'comparing' ? (
        <Comparison original={address} result={state.result} />
      ) : (
        <Browser {...{ address, index }} count={photos.length} onTurn={by => setTurns(index + by)} />
      )}
      {isCameraOpen && (
        <PhotoCamera
          title="Add another photo"
          product={product}
          onSaved={() => setTurns(0)}
          onClose={() => setCameraOpen(false)}
        />
      )}
    </Dialog>
  )
}

interface BrowserProps {
  address: string
  index: number
  count: number
  /**
   * Gets -1 or 1. The parent adds it to the current index and does the wrapping, so the buttons
   * need no end stops.
   */
  onTurn: (by: number) => void
}

/**
 * The image is keyed by its address, so turning to another photo mounts a new element and nothing
 * left by an earlier load error carries over. A single photo gets no browse buttons.
 */
function Browser({ address, index, count, onTurn }: BrowserProps) {
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it */}
      <section aria-label="Photo preview" tabIndex={0} className="rounded-card bg-raised">
        <img
          key={address}
          src={address}
          alt={`Product ${index + 1}`}
          className="h-[min(52dvh,84vw)] w-full rounded-card object-contain"
          onError={showNotFound}
        />
      </section>
      {count > 1 && (
        <fieldset aria-label="Browse product photos" className="flex items-center justify-center gap-3">
          <IconButton name="Previous image" icon={back} variant="quiet" onClick={() => onTurn(-1)} />
          <span role="status" className="tabular-nums">
            {index + 1} / {count}
          </span>
          <IconButton name="Next image" icon={forward} variant="quiet" onClick={() => onTurn(1)} />
        </fieldset>
      )}
    </>
  )
}
