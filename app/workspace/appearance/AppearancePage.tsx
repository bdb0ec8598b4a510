import './appearance.css'
import { type ComponentProps, useLayoutEffect } from 'react'
import { classes } from '../../ui/classes'
import { PageIconStyleContext } from '../../ui/page/icons/PageIconStyleContext'
import { AppearanceBackground } from './AppearanceBackground'
import type { AppearanceState } from './useAppearance'
import { usePwaChrome } from './usePwaChrome'

interface AppearancePageProps extends ComponentProps<'div'> {
  appearance: AppearanceState
  /** The till and the customer display stay plain. */
  hasBackground?: boolean
}

/** The root of a whole page in the look of a person. */
export function AppearancePage({
  appearance,
  hasBackground = true,
  className,
  children,
  ...attributes
}: AppearancePageProps) {
  const { preferences, theme, surfaceProps } = appearance
  usePwaChrome(theme)
  useBodyAppearance(appearance)
  return (
    <PageIconStyleContext value={preferences.iconStyle}>
      <div {...attributes} {...surfaceProps} className={classes('appearance-surface', className)}>
        {hasBackground && <AppearanceBackground appearance={appearance} />}
        {children}
      </div>
    </PageIconStyleContext>
  )
}

/** Dialogs, menus and toasts are drawn into the body, beside the page, and wear the same look. */
function useBodyAppearance({ style, surfaceProps }: AppearanceState): void {
  const attributes = Object.entries(surfaceProps).filter(([name]) => name.startsWith('data-'))
  const look = JSON.stringify(attributes)
  useLayoutEffect(() => {
    const { body } = document
    const marks: [string, unknown][] = JSON.parse(look)
    for (const [name, value] of marks) body.setAttribute(name, String(value))
    for (const [name, value] of Object.entries(style)) body.style.setProperty(name, value)
    return () => {
      for (const [name] of marks) body.removeAttribute(name)
      for (const name of Object.keys(style)) body.style.removeProperty(name)
    }
  }, [look, style])
}
