import { type ComponentType, createContext, useContext } from 'react'
import { closeLayer } from './openLayers'
import type { Till } from './tillStore'

export type SettingsDialog = ComponentType<{ tab?: string; onClose: () => void }>

/** The settings lie above the till, so the page that shows it hands their dialog in. */
export const SettingsDialogContext = createContext<SettingsDialog | undefined>(undefined)

export function SettingsLayer({ till }: { till: Till }) {
  const Settings = useContext(SettingsDialogContext)
  return Settings && <Settings onClose={() => closeLayer(till, 'settings')} />
}
