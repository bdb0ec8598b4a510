/*
 * Plays a ripple on a button pressed inside an appearance surface. The hook returns a pointer
 * handler that checks the press, has `spread` put an animated circle into the button, and keeps
 * the animation in a set that outlives single renders. When an animation ends or is cancelled, its
 * layer goes first and then `holdLayer` gives the button its own position back.
 */
import { type PointerEvent, useEffect, useRef } from 'react'

const MOST_AT_ONCE = 6
const LAYER = 'appearance-ripple-layer'

/** A circle that spreads from the finger over the pressed button. */
export function useAppearanceRipple(isReduced: boolean, isOn: boolean) {
  const running = useRef(new Set<Animation>())

  useEffect(() => {
    const animations = running.current
    return () => {
      for (const animation of animations) animation.cancel()
    }
    // Every change of the two ends what runs.
  }, [isReduced, isOn])

  return ({ target, currentTarget, button: pressed, clientX, clientY }: PointerEvent<HTMLElement>) => {
    if (isReduced || !isOn || pressed !== 0 || !(target instanceof Element)) return
    // A surface inside this one plays its own.
    if (target.closest('.appearance-surface') !== currentTarget) return
    const button = target.closest('button')
    if (!button || button.disabled || !currentTarget.contains(button)) return
    // The limit counts for all buttons of this hook together: with six circles running, the next
    // press draws none.
    if (running.current.size >= MOST_AT_ONCE || !button.animate) return

    const animation = spread(button, clientX, clientY)
    running.current.add(animation)
    // Cancelling rejects `finished`, so the rejection is caught first and the animation leaves the
    // set either way.
    animation.finished.catch(() => {}).then(() => running.current.delete(animation))
  }
}

function spread(button: HTMLElement, x: number, y: number): Animation {
  const box = button.getBoundingClientRect()
  const diameter = Math.max(box.width, box.height)
  const layer = document.createElement('span')
  layer.className = LAYER
  layer.ariaHidden = 'true'
  const circle = document.createElement('span')
  circle.className = 'appearance-ripple'
  circle.ariaHidden = 'true'
  // Centres the circle on the pointer. For a button 100 wide and 40 high with its left edge at
  // 200, a press at x 230 gives diameter 100 and left 230 - 200 - 50 = -20.
  Object.assign(circle.style, {
    width: `${diameter}px`,
    height: `${diameter}px`,
    left: `${x - box.left - diameter / 2}px`,
    top: `${y - box.top - diameter / 2}px`,
  })
  layer.append(circle)
  const letGo = holdLayer(button)
  button.append(layer)
  const animation = circle.animate(
    [
      { transform: 'scale(0)', opacity: 0.25 },
      { transform: 'scale(4)', opacity: 0 },
    ],
    { duration: 600, easing: 'cubic-bezier(.2,.8,.2,1)' },
  )
  animation.onfinish = animation.oncancel = () => {
    layer.remove()
    letGo()
  }
  return animation
}

/** What a button says about its position itself, while it has to hold the layer. */
const ownPositions = new WeakMap<HTMLElement, { value: string; priority: string }>()

function holdLayer(button: HTMLElement): () => void {
  const { style } = button
  if (getComputedStyle(button).position === 'static') {
    // A second ripple must not record our own 'relative' as the button's value.
    if (!ownPositions.has(button)) {
      const own = {
        value: style.getPropertyValue('position'),
        priority: style.getPropertyPriority('position'),
      }
      ownPositions.set(button, own)
    }
    style.setProperty('position', 'relative')
  }
  return () => {
    const own = ownPositions.get(button)
    // With overlapping ripples, only the last one to end restores the position.
    if (!own || button.querySelector(`.${LAYER}`)) return
    ownPositions.delete(button)
    if (own.value && style.position === 'relative') style.setProperty('position', own.value, own.priority)
    else style.removeProperty('position')
  }
}
