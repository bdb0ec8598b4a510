/*
 * Paints a handful of large, blurred circles that float upwards. Each frame clears the canvas,
 * updates the speed of an orb from the attracting point, a sideways sway and a steady lift, and
 * then draws it as a radial gradient. Orbs are not replaced: one that leaves on one side comes
 * back on the other.
 */
import {
  type Bucket,
  bucketColors,
  bucketOf,
  cutList,
  type Drawing,
  FRAME_MS,
  randomBetween,
  rgba,
} from './stage'
import { followPointer } from './target'

interface Orb {
  x: number
  y: number
  vx: number
  vy: number
  radius: number
  phase: number
  bucket: Bucket
}

const CIRCLE = Math.PI * 2

/** Large soft lights that rise and give way to the pointer. */
export function createOrbs(canvas: HTMLCanvasElement, accents: [string, string], speed: number): Drawing {
  const colors = bucketColors(...accents)
  const target = followPointer(canvas)
  let orbs: Orb[] = []

  return {
    layOut({ width, height, isNarrow }) {
      orbs = Array.from({ length: isNarrow ? 7 : 9 }, (_, index) => ({
        x: Math.random() * width,
        y: Math.random() * height,
        vx: randomBetween(-0.3, 0.3),
        vy: -0.1 - Math.random() * 0.25,
        radius: isNarrow ? randomBetween(50, 120) : randomBetween(70, 180),
        phase: Math.random() * CIRCLE,
        bucket: bucketOf(index),
      }))
    },
    thinOut: () => cutList(orbs),
    stop: target.stop,
    draw(stage, now, elapsedMs) {
      const { context, width, height, isLight } = stage
      const time = now * speed
      const step = Math.min(elapsedMs / FRAME_MS, 3) * speed
      const center = target.at(stage, now, time)
      context.clearRect(0, 0, width, height)
      // On a dark page overlapping lights add up and grow brighter; on a light one that would wash
      // out to white.
      context.globalCompositeOperation = isLight ? 'source-over' : 'lighter'

      for (const orb of orbs) {
        const { radius, phase } = orb
        const dx = orb.x - center.x
        const dy = orb.y - center.y
        const distance = Math.hypot(dx, dy)
        if (distance > 1 && distance < radius + 120) {
          // The distance cancels out in the two lines below, so the push is equally strong from 1
          // px to 120 px beyond the radius.
          const push = (0.02 * center.pull * step) / distance
          orb.vx += dx * push
          orb.vy += dy * push
        }
        orb.vx = orb.vx * 0.98 + Math.sin(time * 0.0004 + phase) * 0.004 * step
        // The vertical speed is drawn 1 % of the way towards -0.12 per step. Since y grows
        // downwards this is a slow rise, to which an orb returns after any push.
        orb.vy += (-0.12 - orb.vy) * 0.01 * step
        orb.x += orb.vx * step
        orb.y += orb.vy * step
        // Orbs change sides about a radius outside the picture, where hardly anything of them
        // shows. The lower limit lies at two radii because orbs enter at one; a light push down
        // there must not send them back to the top.
        if (orb.y < -radius) orb.y = height + radius
        else if (orb.y > height + 2 * radius) orb.y = -radius
        if (orb.x < -radius) orb.x = width + radius
        else if (orb.x > width + radius) orb.x = -radius

        const size = radius * (1 + Math.sin(time * 0.0007 + phase) * 0.08)
        const glow = context.createRadialGradient(orb.x, orb.y, 0, orb.x, orb.y, size)
        glow.addColorStop(0, rgba(colors[orb.bucket], isLight ? 0.28 : 0.34))
        // The same colour at no opacity, so the circle ends without a visible rim.
        glow.addColorStop(1, rgba(colors[orb.bucket], 0))
        context.fillStyle = glow
        context.beginPath()
        context.arc(orb.x, orb.y, size, 0, CIRCLE)
        context.fill()
      }
    },
  }
}
