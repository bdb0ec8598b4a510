/*
 * Follows pointers and touches on the window and turns them into attractors and waves, in pixels
 * of the canvas. The listeners fill two maps and a list of waves; `attractors` and `waves` read
 * them with a `now` that has to run on the clock of `performance.now()`. `layOut` decides whether
 * the compact rules hold, which changes where fingers are read from and how strong they are. The
 * listeners stay on the window until `stop` is called.
 */
import type { Stage } from './stage'
import { wander } from './target'

interface Tracked {
  x: number
  y: number
  startX: number
  startY: number
  vx: number
  vy: number
  isDown: boolean
  isTouch: boolean
  /**
   * Time of the last move beyond the drag distance; minus infinity until there is one.
   */
  draggedAt: number
}

export interface Attractor {
  x: number
  y: number
  vx: number
  vy: number
  strength: number
}

export interface Wave {
  x: number
  y: number
  startedAt: number
  strength: number
}

const MOST_POINTERS = 5
const MOST_WAVES = 8
const HOVER_MS = 2500
const DRAG_PX = 8

/** Everything that stirs the particles: mice, pens, fingers, and the waves that their presses send out. */
export function trackTouches(canvas: HTMLCanvasElement, speed: number) {
  const pointers = new Map<number, Tracked>()
  const touches = new Map<number, Tracked>()
  let waves: Wave[] = []
  /** A scrolling page takes a finger's pointer away, but its touch goes on. */
  let hasTouchEvents = false
  // False until `layOut` says otherwise, so touch events are ignored before that.
  let isCompact = false
  // Shared by all pointers: one moving mouse keeps every hovering one counted.
  let activeAt = Number.NEGATIVE_INFINITY
  let idleBefore: { x: number; y: number } | null = null

  function place({ clientX, clientY }: { clientX: number; clientY: number }) {
    const box = canvas.getBoundingClientRect()
    return { x: clientX - box.left, y: clientY - box.top }
  }
  function begin(at: { clientX: number; clientY: number }, isTouch: boolean, isDown: boolean): Tracked {
    const { x, y } = place(at)
    const draggedAt = Number.NEGATIVE_INFINITY
    return { x, y, startX: x, startY: y, vx: 0, vy: 0, isDown, isTouch, draggedAt }
  }
  function move(tracked: Tracked, at: { clientX: number; clientY: number }) {
    const { x, y } = place(at)
    const limit = tracked.isTouch && isCompact ? 12 : 30
    // Averages the old speed with the newest step, so a single jump is softened: 10 before and a
    // step of 20 give 15. The result stays within the limit in both directions.
    const blend = (speed: number, moved: number) => clamp((speed + moved) / 2, limit)
    const hasMoved = x !== tracked.x || y !== tracked.y
    tracked.vx = blend(tracked.vx, x - tracked.x)
    tracked.vy = blend(tracked.vy, y - tracked.y)
    tracked.x = x
    tracked.y = y
    // Measured from where the press began, not from the last position, so a trembling finger is no
    // drag. Once beyond 8 pixels, each real move renews the time.
    if (hasMoved && Math.hypot(x - tracked.startX, y - tracked.startY) > DRAG_PX)
      tracked.draggedAt = performance.now()
  }
  function sendWave({ x, y }: { x: number; y: number }, strength: number) {
    waves.push({ x, y, strength, startedAt: performance.now() })
    // The oldest wave stands first, so the ninth pushes out the one that has run longest.
    if (waves.length > MOST_WAVES) waves.shift()
  }

  const listeners: { [Name in keyof WindowEventMap]?: (event: WindowEventMap[Name]) => void } = {
    pointerdown(event) {
      // A pointer that is already followed, such as a hovering mouse, may press even when five are
      // held.
      if (!pointers.has(event.pointerId) && pointers.size >= MOST_POINTERS) return
      activeAt = performance.now()
      const tracked = begin(event, event.pointerType === 'touch', true)
      // Replaces what hovering had recorded, so start point and speed begin anew with the press.
      pointers.set(event.pointerId, tracked)
      sendWave(tracked, 1)
    },
    pointermove(event) {
      let tracked = pointers.get(event.pointerId)
      if (!tracked) {
        // A finger without a recorded press was turned away at the limit or has been released;
        // only a mouse or pen may begin by hovering.
        if (event.pointerType === 'touch') return
        tracked = begin(event, false, false)
        pointers.set(event.pointerId, tracked)
      }
      activeAt = performance.now()
      move(tracked, event)
    },
    pointerup: release,
    pointercancel: release,
    blur() {
      pointers.clear()
      touches.clear()
    },
    touchstart(event) {
      if (!isCompact) return
      hasTouchEvents = true
      // A finger's `pointerdown` comes before its `touchstart` and has sent the wave already.
      // Without this check one press would send two.
      const isKnown = [...pointers.values()].some(pointer => pointer.isTouch)
      for (const touch of event.changedTouches) {
        if (touches.size >= MOST_POINTERS) return
        const tracked = begin(touch, true, true)
        touches.set(touch.identifier, tracked)
        if (!isKnown) sendWave(tracked, 1)
      }
    },
    touchmove(event) {
      for (const touch of event.changedTouches) {
        const tracked = touches.get(touch.identifier)
        if (tracked) move(tracked, touch)
      }
    },
    touchend: endTouches,
    touchcancel: endTouches,
  }
  function release(event: PointerEvent) {
    const tracked = pointers.get(event.pointerId)
    if (!tracked) return
    tracked.isDown = false
    // A mouse or pen goes on hovering after its button is up, so it stays in the map; a finger is
    // gone.
    if (!tracked.isTouch) return
    pointers.delete(event.pointerId)
    if (!isCompact) sendWave(tracked, 0.6)
  }
  function endTouches(event: TouchEvent) {
    for (const touch of event.changedTouches) touches.delete(touch.identifier)
  }
  const leave = (event: PointerEvent) => void pointers.delete(event.pointerId)

  const entries = Object.entries(listeners) as [string, EventListener][] // Each name stands beside its own listener.
  for (const [name, listener] of entries) addEventListener(name, listener, { passive: true })
  document.documentElement.addEventListener('pointerleave', leave)

  function strengthOf({ isTouch, isDown, draggedAt }: Tracked, now: number): number {
    if (!isTouch) return isDown ? 1.8 : 1
    // On compact screens a finger is strongest while dragging and fades within 180 ms: 90 ms after
    // the last drag it has 0.42 + 0.55 × 0.5 = 0.695, and from 180 ms on 0.42. Without any drag
    // the age is infinite, which also gives 0.42.
    return isCompact ? 0.42 + 0.55 * Math.max(0, 1 - (now - draggedAt) / 180) : 1.3
  }

  return {
    layOut(compact: boolean) {
      isCompact = compact
    },
    /** What draws the particles now. While nobody is here a wandering point does. */
    attractors({ width, height }: Stage, now: number): { isIdle: boolean; list: Attractor[] } {
      const usesTouches = isCompact && hasTouchEvents
      // Fingers come from one map only, otherwise each would count twice. Mice and pens have no
      // touch events and are still taken from the pointers.
      const all = usesTouches
        ? [...[...pointers.values()].filter(pointer => !pointer.isTouch), ...touches.values()]
        : [...pointers.values()]
      // Mice and pens count for 2.5 seconds after the last activity, even with a button held. A
      // finger needs no such limit, as its entry goes when it lifts.
      const counting = all.filter(({ isTouch, isDown }) =>
        isTouch ? !isCompact || isDown : now - activeAt <= HOVER_MS,
      )
      if (counting.length) {
        // Forgets the wandering point, so that the next idle spell starts with speed 0 instead of
        // a leap from its old place.
        idleBefore = null
        return { isIdle: false, list: counting.map(one => ({ ...one, strength: strengthOf(one, now) })) }
      }
      const point = wander(width, height, now * speed)
      const before = idleBefore ?? point
      idleBefore = point
      const vx = (point.x - before.x) * 1.5
      const vy = (point.y - before.y) * 1.5
      return { isIdle: true, list: [{ ...point, vx, vy, strength: isCompact ? 0.38 : 0.6 }] }
    },
    waves(now: number, lifeMs: number): Wave[] {
      // Waves that have outlived `lifeMs` are dropped here, so the list is pruned only when it is
      // asked for.
      waves = waves.filter(wave => now - wave.startedAt <= lifeMs)
      return waves
    },
    stop() {
      // Removal needs the very same functions that were added, which is why `entries` is kept.
      for (const [name, listener] of entries) removeEventListener(name, listener)
      document.documentElement.removeEventListener('pointerleave', leave)
    },
  }
}

const clamp = (value: number, limit: number) => Math.max(-limit, Math.min(limit, value))
