import type { Product } from '../../../data/products/product'

export function AddStock(_: { product: Product; onClose: () => void }) {
  return null
}
