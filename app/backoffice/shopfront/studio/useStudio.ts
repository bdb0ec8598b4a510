import { createContext, useContext } from 'react'
import { useStore } from 'zustand'
import type { DesignCollections, GroupedProduct } from '../../../../common/shop/design/collectionGroups'
import type { ShopSettings } from '../../../../common/shop/settings'
import type { ShopfrontTab } from '../tabs'
import type { Studio } from './createStudio'

interface OpenStudio {
  studio: Studio
  settings: ShopSettings
  collections: DesignCollections | undefined
  /** The branch's own, for when the server's collections cannot be had. */
  products: readonly GroupedProduct[]
  onNavigate: (tab: ShopfrontTab) => void
}

export const StudioContext = createContext<OpenStudio | null>(null)

/** The studio around a screen, and its state as it is now. */
export function useStudio() {
  const open = useContext(StudioContext)
  if (!open) throw new Error('This screen belongs inside ShopfrontStudio.')
  return { ...open, state: useStore(open.studio.store) }
}
