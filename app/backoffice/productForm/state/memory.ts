import { readNumber } from '../../../../common/text/numbers'
import { authService } from '../../../auth/authService'
import {
  getLastSelections,
  getProductAddFormDraft,
  isDraftOfWindow,
  saveProductAddFormDraft,
} from '../../../data/products/form/formMemory'
import { getAIFieldSettings, getFieldSettings } from '../../../data/products/form/formSettings'
import { askBeforeUnload } from '../../../foundation/askBeforeUnload'
import { deviceSetting } from '../../../foundation/deviceSetting'
import { draftOf, valuesOfDraft } from './draft'
import { createProductFormStore, isBegun, type ProductFormState, type ProductFormStore } from './store'
import { EMPTY_VALUES } from './values'

const DRAFT_AFTER_MS = 400

export const noNeedSticker = deviceSetting('barcodeStickerPrinted', stored => stored === true)

const lastFigure = (key: string) => deviceSetting(key, stored => readNumber(stored) || null)
const LAST = {
  lastPrice: lastFigure('lastProductPrice'),
  lastCost: lastFigure('lastProductCost'),
  lastQty: lastFigure('lastProductQty'),
}

const currencyPreferences = deviceSetting('productAddCurrencyPreferences', stored => {
  const { foreignMode, currencyRate }: Record<string, unknown> = Object(stored)
  return {
    ...(typeof foreignMode === 'boolean' && { foreignMode }),
    ...(typeof currencyRate === 'string' && { currencyRate }),
  }
})

/** The form for new products of this window, and when its draft was stored. */
let held: { place: string; form: ProductFormStore; stopDraft: () => void } | null = null
let savedAt: unknown

/**
 * It outlives its screen: no draft holds photos, and a save that ends when the screen has gone would leave the product
 * in the draft, to be saved a second time.
 */
export function holdNewProductForm(): ProductFormStore {
  const place = placeOfUser()
  const draft = getProductAddFormDraft()
  // Another window may have gone on with the draft, and saved it.
  const isOwn = !draft || draft._savedAt === savedAt
  if (held?.place === place && (isOwn || held.form.getState().saving)) {
    held.form.setState(({ saving, question }) => ({
      // A save may still wait for an answer.
      question: saving ? question : null,
      imageCaptureOpen: false,
      moneyPadField: null,
      fieldSettings: getFieldSettings(),
      aiFieldSettings: getAIFieldSettings(),
    }))
    return held.form
  }
  held?.stopDraft()
  savedAt = draft?._savedAt
  const form = createProductFormStore(restoreNewProduct({ withDraft: true }))
  held = { place, form, stopDraft: keepDraft(form) }
  return form
}

/** How a new product begins on this device. Read before the form is drawn, so that it never replaces what is typed. */
export function restoreNewProduct({ withDraft }: { withDraft: boolean }): Partial<ProductFormState> {
  const draft = withDraft ? getProductAddFormDraft() : null
  const last = getLastSelections()
  return {
    kept: valuesOfDraft(last),
    barcodeStickerPrinted: noNeedSticker.read(),
    ...valuesOfDraft({ ...last, packetMode: false, ...draft }),
    // Its photos are not in the draft.
    imagesMode: false,
    ...currencyPreferences.read(),
    lastPrice: LAST.lastPrice.read(),
    lastCost: LAST.lastCost.read(),
    lastQty: LAST.lastQty.read(),
  }
}

export function rememberFigures(form: ProductFormStore, figures: Record<keyof typeof LAST, number>): void {
  for (const name of ['lastPrice', 'lastCost', 'lastQty'] as const) {
    if (!(figures[name] > 0)) continue
    LAST[name].write(figures[name])
    form.setState({ [name]: figures[name] })
  }
}

const placeOfUser = () =>
  [authService.user?.id, authService.user?.business_id, authService.user?.branch_id].join()

/** Keeps what is typed for a reload, until the returned function is called. */
function keepDraft(form: ProductFormStore): () => void {
  const place = placeOfUser()
  let timer: ReturnType<typeof setTimeout> | null = null
  function write(): void {
    if (timer === null) return
    clearTimeout(timer)
    timer = null
    // After a change of branch it would become the draft of the other one.
    if (placeOfUser() !== place) return
    saveProductAddFormDraft({ ...draftOf(form.getState()), _savedAt: Date.now() })
    // A full storage keeps the one before.
    savedAt = getProductAddFormDraft()?._savedAt
  }
  let stopAsking: (() => void) | null = null
  function askWhileBegun(): void {
    const isLost = isDraftOfWindow() && isBegun(form.getState())
    if (isLost) stopAsking ??= askBeforeUnload()
    else {
      stopAsking?.()
      stopAsking = null
    }
  }
  askWhileBegun()
  const stop = form.subscribe((now, before) => {
    askWhileBegun()
    const { foreignMode, currencyRate } = now
    if (foreignMode !== before.foreignMode || currencyRate !== before.currencyRate)
      currencyPreferences.write({ foreignMode, currencyRate })
    const isNext = now.entry !== before.entry
    if (
      !isNext &&
      Object.keys(EMPTY_VALUES).every(name => Reflect.get(now, name) === Reflect.get(before, name))
    )
      return
    clearTimeout(timer ?? undefined)
    timer = setTimeout(write, DRAFT_AFTER_MS)
    // At once: a reload must not bring back the product that has just been saved.
    if (isNext) write()
  })
  window.addEventListener('pagehide', write)
  return () => {
    stop()
    stopAsking?.()
    write()
    window.removeEventListener('pagehide', write)
  }
}
