/*
 * Lays out the whole home page of a shop from its design: announcement, header, visible sections
 * in their order, and footer. The theme reaches the stylesheet as CSS variables on the root
 * element, and the viewport, template and font as data attributes. All props are passed on to each
 * section as its page, so sections share the same data and callbacks.
 */
import './storefront.css'
import { useEffect, useRef } from 'react'
import { FONT_STACKS } from '../../../common/shop/design/design'
import { cssVariables } from './cssVariables'
import { Section } from './Section'
import type { CardProduct, StorefrontProps } from './storefront'

/** Draws a design as a home page: for shoppers, and in the studio for its owner. */
export function StorefrontRenderer<Product extends CardProduct>(page: StorefrontProps<Product>) {
  const { design, store, editing, showHeader = true, viewport = 'auto' } = page
  const { theme } = design
  // An empty shop name is skipped like a missing one, so the header and footer have some text to
  // show.
  const name = store?.shop_name || store?.business_name || 'Your store'
  const root = useRef<HTMLDivElement>(null)

  // Registered once for the life of the page. The videos are looked up through the ref when the
  // tab is hidden, so those of sections added later are paused too.
  useEffect(() => {
    function pauseVideos() {
      if (document.hidden) for (const video of root.current?.querySelectorAll('video') ?? []) video.pause()
    }
    document.addEventListener('visibilitychange', pauseVideos)
    return () => document.removeEventListener('visibilitychange', pauseVideos)
  }, [])

  // Sizes are plain numbers in the theme and get their unit here: a radius of 12 arrives as
  // --sf-radius: 12px.
  return (
    <div
      ref={root}
      className="sf"
      data-viewport={viewport}
      data-template={design.template}
      data-font={theme.font}
      style={cssVariables({
        page: theme.background,
        card: theme.surface,
        text: theme.text,
        accent: theme.accent,
        'on-accent': theme.accentText,
        font: FONT_STACKS[theme.font],
        radius: `${theme.radius}px`,
        width: `${theme.width}px`,
        'wide-gap': `${theme.gap}px`,
        'phone-gap': `${theme.mobileGap}px`,
      })}
    >
      {design.announcement && <p className="sf-announcement">{design.announcement}</p>}
      <div className="sf-page">
        {showHeader && (
          <header className="sf-header">
            <strong>{name}</strong>
            <span>Shop / Collections</span>
          </header>
        )}
        {design.sections.map(
          section => !section.hidden && <Section key={section.id} section={section} page={page} />,
        )}
        {design.sections.length === 0 && (
          <p className="sf-empty">
            {editing
              ? 'Add your first section to start designing.'
              : 'Welcome. Browse our products to get started.'}
          </p>
        )}
        <footer className="sf-footer">
          <strong>{name}</strong>
          <p>{design.footer}</p>
        </footer>
      </div>
    </div>
  )
}
