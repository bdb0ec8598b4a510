import { type CSSProperties, useEffect, useMemo, useRef, useState } from 'react'
import { onAppEvent } from '../../foundation/events'
import { isLowEndDevice } from '../../foundation/performance'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import {
  type AppearancePreferences,
  appearanceStorageKey,
  loadAppearance,
  normalizeAppearance,
  saveAppearance,
} from './preferences'
import { useAppearanceRipple } from './ripple'
import { useDocumentTheme } from './useDocumentTheme'
import { type AppearanceVariables, buildAppearanceVariables, type Theme } from './variables'

export type AppearanceState = ReturnType<typeof useAppearance>

/** How a screen looks for this person, or for whoever comes next when nobody is signed in. */
export function useAppearance(userId?: string | number | null) {
  const { preferences, update } = usePreferences(userId)
  const documentTheme = useDocumentTheme()
  const prefersLight = useMediaQuery('(prefers-color-scheme: light)')
  const theme = themeOf(preferences, documentTheme, prefersLight)
  const motionReason = useMotionReason(preferences.motion)
  const reduced = motionReason !== null
  const { iconStyle, density, textSize, effects } = preferences
  const onPointerDown = useAppearanceRipple(reduced, effects.ripple)
  const style = useMemo(() => buildAppearanceVariables(preferences, theme), [preferences, theme])

  const surfaceProps = {
    style: style as CSSProperties & AppearanceVariables, // React takes variables, its types do not know them.
    onPointerDown,
    'data-theme': theme,
    'data-ui-icons': iconStyle,
    'data-ui-motion': reduced ? 'reduced' : 'auto',
    'data-ui-density': density,
    'data-ui-text': textSize,
    'data-ui-ripple': effects.ripple,
    'data-ui-glow': effects.glow,
    'data-ui-glass': effects.glass,
    'data-ui-shimmer': effects.shimmer,
    'data-ui-parallax': effects.parallax,
  }
  return { preferences, update, theme, reduced, motionReason, style, surfaceProps }
}

function usePreferences(userId?: string | number | null) {
  const key = appearanceStorageKey(userId)
  const [held, setHeld] = useState(() => ({ key, preferences: loadAppearance(userId) }))
  let current = held
  if (held.key !== key) {
    // Another person: not even the first drawing shows him the look of the one before.
    current = { key, preferences: loadAppearance(userId) }
    setHeld(current)
  }
  // Two changes in a row both count, also when nothing was drawn between them.
  const latest = useRef(current.preferences)
  latest.current = current.preferences

  useEffect(() => {
    const take = (preferences: AppearancePreferences) => {
      latest.current = preferences
      setHeld({ key, preferences })
    }
    const stopHearing = onAppEvent('tavro-appearance-changed', changed => {
      if (changed.key === key) take(normalizeAppearance(changed.preferences))
    })
    // From another window. Without a key everything was cleared.
    const onStorage = (event: StorageEvent) => {
      if (event.key === key || event.key === null) take(loadAppearance(userId))
    }
    addEventListener('storage', onStorage)
    return () => {
      stopHearing()
      removeEventListener('storage', onStorage)
    }
  }, [key, userId])

  return {
    preferences: current.preferences,
    /** Stored at once. `effects` are replaced as a whole. */
    update(patch: Partial<AppearancePreferences>) {
      latest.current = saveAppearance(userId, { ...latest.current, ...patch })
    },
  }
}

function themeOf(
  { theme }: AppearancePreferences,
  documentTheme: string | undefined,
  prefersLight: boolean,
): Theme {
  if (theme === 'system') return prefersLight ? 'light' : 'dark'
  if (theme === 'inherit') return documentTheme === 'light' ? 'light' : 'dark'
  return theme
}

/** Why nothing moves, or null when it does. */
function useMotionReason(motion: AppearancePreferences['motion']): string | null {
  const isUnwanted = useMediaQuery('(prefers-reduced-motion: reduce)')
  if (motion === 'low' || motion === 'reduced') return 'Low-end motion is selected.'
  if (isLowEndDevice()) return 'Device performance mode is Low end.'
  if (isUnwanted) return 'Your operating system requests reduced motion.'
  // Only some browsers know it, and the standard types leave it out.
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  return connection?.saveData ? 'Your browser has data saving enabled.' : null
}
