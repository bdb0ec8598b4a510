import { FONT_STACKS, type ShopDesignTheme } from '../../../common/shop/design/design'

/** A shade deeper, so that white can be read on it. */
const PLAIN_ACCENT = 'color-mix(in srgb, #6366f1, #000000 8%)'

function isDark(colour: string): boolean {
  const channel = (at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  return 0.299 * channel(1) + 0.587 * channel(3) + 0.114 * channel(5) < 128
}

/** Gives the kit the shop's colours. On the document's root, since dialogs lie outside the pages. */
export function applyShopTheme(theme?: ShopDesignTheme, themeColor?: string | null): void {
  const root = document.documentElement
  root.dataset.theme = theme && isDark(theme.background) ? 'dark' : 'light'
  const shade = (percent: number) => `color-mix(in srgb, ${theme?.text} ${percent}%, ${theme?.background})`
  const colours = {
    accent: theme?.accent ?? (themeColor || PLAIN_ACCENT),
    'on-accent': theme?.accentText ?? '#ffffff',
    ...(theme && { bg: theme.background, surface: theme.surface, text: theme.text }),
    ...(theme && { muted: shade(76), line: shade(14), raised: shade(7) }),
  }
  for (const [name, value] of Object.entries(colours)) root.style.setProperty(`--ui-${name}`, value)
  // The modern one is the kit's own font.
  if (theme && theme.font !== 'modern') root.style.fontFamily = FONT_STACKS[theme.font]
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', theme?.background ?? '#ffffff')
}
