import { Refusal } from '../../../common/refusal'
import { isSaleInProgress } from '../../foundation/saleInProgress'

const SENTENCES = {
  before: 'Finish the current sale before updating.',
  downloaded: 'Finish the current sale before applying the downloaded update.',
}

/** Asked again after every long wait: a customer may have come meanwhile, in any window. */
export async function refuseDuringSale(step: keyof typeof SENTENCES): Promise<void> {
  if (await isSaleInProgress()) throw new Refusal(SENTENCES[step])
}
