import { isEmbeddedPicture } from '../../common/pictures/embedded'
import type { Queries } from '../database/database'
import { fileOf } from './pictureFiles'

const OWN_PATH = /^(\/(pos|test|app))?\/upload\/[\w-]+\/\w[\w.-]*$/
const ELSEWHERE = /^https:\/\/[^\s"<>]{1,2000}$/i

/**
 * What is stored of `product_images`. Every till and the public shop show these addresses, so only our own paths and
 * https stay, and an embedded picture becomes a file. A bad one costs the picture, never the product.
 */
export async function keptProductPictures(
  queries: Queries,
  businessId: number,
  sent: unknown,
): Promise<string[]> {
  const kept = new Set<string>()
  for (const one of listOf(sent)) {
    if (typeof one !== 'string') continue
    const address = one.trim()
    if (OWN_PATH.test(address) || ELSEWHERE.test(address)) kept.add(address)
    const file = isEmbeddedPicture(one) && (await fileOf(queries, businessId, 'product', address))
    if (file) kept.add(file)
  }
  return [...kept]
}

/** A list may come as JSON text, and one address by itself. */
function listOf(sent: unknown): unknown[] {
  try {
    return [typeof sent === 'string' ? JSON.parse(sent) : sent].flat()
  } catch {
    return [sent]
  }
}
