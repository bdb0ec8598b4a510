/*
 * Turns a dialog layer into a promise: the caller awaits ask, the dialog gets the question plus an
 * answer function, and a store subscription notices when the layer has gone.
 */
import type { LayerData, OpenLayer } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

type Name = 'voucherValidity' | 'voucherTender'
type AnswerOf<Asked extends Name> = Parameters<LayerData[Asked]['answer']>[0]

/** Opens the dialog and waits. Null when it is closed without an answer. */
export function ask<Asked extends Name>(
  till: Till,
  name: Asked,
  question: Omit<LayerData[Asked], 'answer'>,
): Promise<AnswerOf<Asked> | null> {
  return new Promise(resolve => {
    const data = {
      ...question,
      answer(given: AnswerOf<Asked>) {
        // Must come before closing: the subscription then calls resolve(null), which a settled
        // promise ignores.
        resolve(given)
        closeLayer(till, name)
      },
    }
    const layer = { name, data } as OpenLayer // the types of the arguments pair them
    // An older question of the same name is dropped here and thereby resolves to null.
    till.setState(({ layers }) => ({ layers: [...layers.filter(other => other.name !== name), layer] }))
    const stop = till.subscribe(({ layers }) => {
      if (layers.includes(layer)) return
      stop()
      resolve(null)
    })
  })
}

export const isAskingAboutVoucher = (till: Till) =>
  till.getState().layers.some(({ name }) => name === 'voucherValidity' || name === 'voucherTender')
