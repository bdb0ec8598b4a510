/*
 * Draws the decoration behind a page in one of two ways: a canvas run by a script that is loaded
 * late, or plain elements that the stylesheet moves. Reduced motion and a hidden document switch
 * both off through isAnimated, which takes the canvas away and so ends its animation. For the
 * aurora, idleness also halts the motion, and the pointer may shift the layer through two CSS
 * variables.
 */
import { type CSSProperties, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { animationSpeedFactor } from './animationSpeed'
import { watchIdle } from './background/idle'
import type { AppearanceState } from './useAppearance'

const DRAWN = ['particles', 'flow', 'network', 'orbs']

/** What lies behind a page: decoration that stands still whenever motion is not wanted or not seen. */
export function AppearanceBackground({ appearance }: { appearance: AppearanceState }) {
  const { preferences, reduced, style } = appearance
  const { background, texture, animationSpeed, effects } = preferences
  const speed = animationSpeedFactor(animationSpeed)
  const isHidden = useSyncExternalStore(subscribeVisibility, () => document.hidden)
  const isAnimated = !reduced && !isHidden
  const isDrawn = isAnimated && DRAWN.includes(background)
  const primary = style['--ui-accent']
  const secondary = style['--ui-accent2']

  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    if (!isDrawn) return
    // Fetched once the page stands, so that nobody waits for a decoration.
    let stop = () => {}
    // The import cannot be called back. If the effect is cleaned up while it loads, this flag
    // keeps an animation from starting that nobody would stop.
    let isWanted = true
    const load = () =>
      import('./background/startBackgroundAnimation').then(({ startBackgroundAnimation }) => {
        if (isWanted && canvas.current)
          stop = startBackgroundAnimation(canvas.current, background, [primary, secondary], speed)
      })
    // A failed load is swallowed: the page then merely lacks its decoration.
    const timer = setTimeout(() => void load().catch(() => {}), START_AFTER_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
      stop()
    }
  }, [isDrawn, background, primary, secondary, speed])

  const isAurora = background === 'aurora'
  // Idleness is watched here for the aurora alone; for other backgrounds isAnimated decides by
  // itself.
  const isIdle = useIdle(isAnimated && isAurora)
  const layer = useRef<HTMLDivElement>(null)
  useParallax(layer, isAnimated && isAurora && effects.parallax)

  return (
    <div
      ref={layer}
      className="appearance-background"
      aria-hidden="true"
      style={{ '--bg-duration-factor': 1 / speed } as CSSProperties} // React's types know no variables.
      data-background={background}
      data-texture={texture}
      data-animated={isAnimated && !isIdle}
    >
      {isDrawn && <canvas ref={canvas} />}
      {isAurora && (
        <div className="appearance-aurora">
          <i />
          <i />
          <i />
        </div>
      )}
      {texture !== 'none' && <div className="appearance-texture" />}
    </div>
  )
}

const START_AFTER_MS = 400

function subscribeVisibility(changed: () => void) {
  document.addEventListener('visibilitychange', changed)
  return () => document.removeEventListener('visibilitychange', changed)
}

function useIdle(isWatched: boolean): boolean {
  const [isIdle, setIdle] = useState(false)
  useEffect(() => {
    // Each new watch begins as active, or an idle state left from the last one would keep the
    // picture still.
    setIdle(false)
    return isWatched ? watchIdle(setIdle) : undefined
  }, [isWatched])
  return isIdle
}

const PARALLAX_PX = 24

function useParallax(layer: { current: HTMLElement | null }, isOn: boolean) {
  useEffect(() => {
    const style = layer.current?.style
    if (!isOn || !style) return
    let frame = 0
    let x = 0
    let y = 0
    const onMove = (event: PointerEvent) => {
      // The middle of the window gives 0 and its edges about 12 px either way. At 750 of 1000 px
      // it is (0.75 - 0.5) * 24 = 6 px. Math.max keeps a window without width from dividing by
      // zero.
      x = (event.clientX / Math.max(1, innerWidth) - 0.5) * PARALLAX_PX
      y = (event.clientY / Math.max(1, innerHeight) - 0.5) * PARALLAX_PX
      // Many moves may come within one frame. The first books the frame, the others just update x
      // and y, and the frame writes the latest values.
      frame ||= requestAnimationFrame(() => {
        frame = 0
        style.setProperty('--bg-px', `${x}px`)
        style.setProperty('--bg-py', `${y}px`)
      })
    }
    addEventListener('pointermove', onMove, { passive: true })
    return () => {
      // A frame still booked would otherwise set the variables again after they are removed below.
      cancelAnimationFrame(frame)
      removeEventListener('pointermove', onMove)
      style.removeProperty('--bg-px')
      style.removeProperty('--bg-py')
    }
  }, [layer, isOn])
}
