import { useEffect } from 'react'
import { getMeta, setMeta } from '../storage/database/meta'
import type { Theme } from './appearance/variables'

const KEY = 'app:theme'

function apply(theme: Theme): void {
  const { dataset, classList } = document.documentElement
  dataset.theme = theme
  classList.remove('theme-dark', 'theme-light')
  classList.add(`theme-${theme}`)
}

async function applyStored(): Promise<void> {
  try {
    apply((await getMeta(KEY, 'dark', { strict: true })) === 'light' ? 'light' : 'dark')
  } catch (error) {
    console.error('Failed to load theme:', error)
    apply('dark')
  }
}

/** Puts on the theme of the application on this device. A person's own choice may differ, see `useAppearance`. */
export function useTheme(): void {
  useEffect(() => void applyStored(), [])
}

export async function setTheme(theme: Theme): Promise<void> {
  apply(theme)
  if (!(await setMeta(KEY, theme))) console.error('Failed to save theme:', theme)
}
