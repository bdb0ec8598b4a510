import { Refusal } from '../../../common/refusal'
import { isSaleInProgress } from '../../foundation/saleInProgress'
import { hasUnsavedWork } from '../../ui/layers/unsavedWork'

export const APPLYING = 'applying the downloaded update'

/** `doing` ends the sentence. Asked again after every long wait: a customer may have come meanwhile, in any window. */
export async function refuseDuringWork(doing: string): Promise<void> {
  if (await isSaleInProgress()) throw new Refusal(`Finish the current sale before ${doing}.`)
  // The browser would ask, and whoever stays would have an update that never ends.
  if (hasUnsavedWork()) throw new Refusal(`Save what you have typed before ${doing}.`)
}
