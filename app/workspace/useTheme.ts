import { useEffect, useState } from 'react'
import { getMeta, setMeta } from '../storage/database/meta'
import { useDocumentTheme } from './appearance/useDocumentTheme'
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
let loading: Promise<void> | undefined

async function store(theme: Theme): Promise<void> {
  apply(theme)
  if (!(await setMeta(KEY, theme))) console.error('Failed to save theme:', theme)
}

/** The theme of the application on this device. A person's own choice may differ, see `useAppearance`. */
export function useTheme() {
  const theme: Theme = useDocumentTheme() === 'light' ? 'light' : 'dark'
  const [isLoading, setLoading] = useState(true)

  useEffect(() => {
    loading ??= applyStored()
    void loading.then(() => setLoading(false))
  }, [])

  return {
    theme,
    isDark: theme === 'dark',
    isLight: theme === 'light',
    isLoading,
    toggleTheme: () => store(theme === 'dark' ? 'light' : 'dark'),
    setTheme(wanted: Theme) {
      // Settings of older versions and of shells come here too.
      if (wanted === 'dark' || wanted === 'light') return void store(wanted)
      console.warn('Invalid theme:', wanted)
    },
  }
}
