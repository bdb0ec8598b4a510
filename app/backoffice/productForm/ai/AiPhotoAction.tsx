/*
 * Fills the product form from photos that an AI reads. The button moves through three steps: idle,
 * gathering photos in the panel, and reading, during which the panel is gone and the user can go
 * on typing. The result goes into the shared form store, as does the text of a failure, which
 * AiErrorLine shows elsewhere on the page.
 */
import { lazy, Suspense, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Provider } from '../../../../common/ai/aiSettings'
import { type ExtractionUsage, extractProductDataFromPhotos } from '../../../data/ai/aiPhotos'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { sparkles } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { MOST_PHOTOS } from '../photos/newPhotos'
import { focusEntry } from '../state/enterOrder'
import { useProductForm, useProductFormStore } from '../state/store'
import { bringIntoSight } from './bringIntoSight'
import { categoryFillOf, fillOf, wantedBy } from './fillOf'
import { TokenUsageNotice } from './TokenUsageNotice'

/**
 * The panel is loaded when it is first opened. lazy expects a default export, so the named one is
 * wrapped.
 */
const AiPhotoExtractionPanel = lazy(async () => ({
  default: (await import('./AiPhotoExtractionPanel')).AiPhotoExtractionPanel,
}))

/** The button of the header. It begins anew with each product, so that a late reading never fills the next one. */
export function AiPhotoAction() {
  return <ActionForOneProduct key={useProductForm('entry').entry} />
}

function ActionForOneProduct() {
  const form = useProductFormStore()
  const [step, setStep] = useState<'idle' | 'gathering' | 'reading'>('idle')
  /** Of a reading that failed: they are offered again. */
  const [unread, setUnread] = useState<readonly File[]>([])
  const [tokens, setTokens] = useState<ExtractionUsage | null>(null)
  /** The photo that the last reading brought to the product: the next one brings a better one. */
  const brought = useRef<File>(undefined)
  // Tells a reading that comes back late whether its product is still on the screen. It is set in
  // the effect and not just at creation, because React may run effects twice in development.
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  async function extract(photos: readonly File[], provider: Provider) {
    // The dialog gives the focus back first. The quantity is typed while the photos are read.
    flushSync(() => setStep('reading'))
    form.setState({ aiError: '' })
    focusEntry(form, 'quantity')
    // The state as it was sent. The user may type during the reading, so fillOf gets this one as
    // well as the present state.
    const sent = form.getState()
    const wanted = wantedBy(sent)
    try {
      const { data, tokens } = await extractProductDataFromPhotos(photos, provider, wanted)
      // Another product has begun by now, so the answer is dropped before it can touch the store.
      if (!isShown.current) return
      form.setState(before => {
        // Only the first photo joins the product, in place of the one an earlier reading brought.
        // With files X and A, where A was brought, a new reading of B leaves X and B. It goes
        // last, so the cap cuts it first.
        const others = before.newFiles.filter(photo => photo !== brought.current)
        return {
          ...fillOf(before, data, wanted.fields, sent),
          ...categoryFillOf(before, data),
          imagesMode: true,
          newFiles: [...others, ...photos.slice(0, 1)].slice(0, MOST_PHOTOS),
        }
      })
      // Set after the store update, which still needs the old value to find the photo to replace.
      brought.current = photos[0]
      setUnread([])
      setTokens(tokens)
      if (data._note) showNote(data._note, data._raw_response_preview)
    } catch (error) {
      if (!isShown.current) return
      setUnread(photos)
      form.setState({ aiError: errorMessage(error) || 'Failed to extract data from photos' })
    }
    setStep('idle')
  }

  // Closing by hand drops the photos of a failed reading; starting a new reading does not pass
  // through here.
  function close() {
    setUnread([])
    setStep('idle')
  }

  const isReading = step === 'reading'
  return (
    <>
      <Button
        variant="quiet"
        aria-label="AI photo extraction"
        title={isReading ? 'AI processing' : 'AI photo extraction'}
        busy={isReading}
        onClick={() => setStep('gathering')}
      >
        {!isReading && <Icon of={sparkles} />}
        <span className="max-sm:hidden">{isReading ? 'Processing…' : 'AI Photo'}</span>
      </Button>
      {step === 'gathering' && (
        <Suspense>
          <AiPhotoExtractionPanel initialPhotos={unread} onExtract={extract} onClose={close} />
        </Suspense>
      )}
      {tokens && <TokenUsageNotice tokens={tokens} onClose={() => setTokens(null)} />}
    </>
  )
}

function showNote(note: string, answer?: string): void {
  console.warn('AI extraction read nothing:', answer)
  // Not awaited, so the button returns to idle while the note is still open.
  void confirmDialog({
    title: 'AI Extraction Note:',
    text: `${note} Please fill the form manually.`,
    cancel: null,
  })
}

/**
 * Empty text draws nothing. A new reading clears the error as well as the close button here.
 */
export function AiErrorLine() {
  const form = useProductFormStore()
  const { aiError } = useProductForm('aiError')
  if (!aiError) return null
  return (
    <div ref={bringIntoSight}>
      <Message isFault onClose={() => form.setState({ aiError: '' })}>
        AI Extraction Error: {aiError}
      </Message>
    </div>
  )
}
