import type { Product } from '../../data/products/product'

// How the till answers without a dialog: one line of text, one banner, three beeps.

interface ToastOptions {
  /** Offers to create a new item with this code. */
  barcode?: string
  itemNotFound?: boolean
}

export function showTillToast(message: string, duration = 3000, { barcode }: ToastOptions = {}): void {
  window.dispatchEvent(new CustomEvent('posToast:show', { detail: { message, duration, barcode } }))
}

/** Offers to sell the product all the same. */
export function showOutOfStockBanner(request: { product: Product; onEnable: () => unknown }): void {
  window.dispatchEvent(new CustomEvent('posOutOfStock:show', { detail: request }))
}

export function hideOutOfStockBanner(): void {
  window.dispatchEvent(new CustomEvent('posOutOfStock:hide'))
}

export function playAddBeep(): void {}
export function playRemoveBeep(): void {}
export function playErrorBeep(): void {}
