import { Refusal } from '../../../common/refusal'
import { isSaleInProgress } from '../../foundation/saleInProgress'

export const APPLYING = 'applying the downloaded update'

/** `doing` ends the sentence. Asked again after every long wait: a customer may have come meanwhile, in any window. */
export async function refuseDuringSale(doing: string): Promise<void> {
  if (await isSaleInProgress()) throw new Refusal(`Finish the current sale before ${doing}.`)
}
