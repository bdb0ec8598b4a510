/*
 * Paints short line pieces that add up to flowing threads. Each particle takes its direction from
 * a sum of sine waves that shifts with time, bent near the attracting point, and leaves a line
 * from its old place to the new one. The canvas is not cleared between frames, so the fading at
 * the start of a draw decides how long the trails are.
 */
import { BUCKETS, type Bucket, bucketColors, bucketOf, cutList, type Drawing, FRAME_MS, rgba } from './stage'
import { followPointer } from './target'

interface Particle {
  x: number
  y: number
  life: number
  bucket: Bucket
}

/** Threads that follow a slowly turning field and swirl around the pointer. */
export function createFlow(canvas: HTMLCanvasElement, accents: [string, string], speed: number): Drawing {
  const colors = bucketColors(...accents)
  const target = followPointer(canvas)
  let particles: Particle[] = []

  return {
    layOut({ width, height, isNarrow }) {
      particles = Array.from({ length: isNarrow ? 540 : 1200 }, (_, index) => ({
        x: Math.random() * width,
        y: Math.random() * height,
        life: Math.random() * 250,
        bucket: bucketOf(index),
      }))
    },
    thinOut: () => cutList(particles),
    stop: target.stop,
    draw(stage, now, elapsedMs) {
      const { context, width, height, isNarrow, isLight } = stage
      const time = now * speed
      // Movement follows the time that has passed, not the number of draws. After a long pause it
      // counts as three frames at most, so nothing leaps.
      const step = Math.min(elapsedMs / FRAME_MS, 3) * speed
      const center = target.at(stage, now, time)
      const field = time * 0.00025
      const reach = isNarrow ? 120 : 180

      // What was drawn before fades and so leaves a trail.
      context.globalCompositeOperation = 'destination-out'
      // Each draw takes 14 % off what is there, so after five draws about 47 % is left (0.86 to
      // the fifth power). Erasing instead of painting over keeps the canvas transparent.
      context.fillStyle = 'rgba(0,0,0,.14)'
      context.fillRect(0, 0, width, height)
      context.globalCompositeOperation = 'source-over'

      // Lines of one colour are gathered in one path, so a bucket costs one stroke instead of
      // hundreds.
      const paths = BUCKETS.map(() => new Path2D())
      for (const particle of particles) {
        const { x, y } = particle
        // The three sines add up to between -3 and 3, so the angle stays within 3.3 radians, a
        // little over half a turn to either side.
        let angle =
          (Math.sin(x * 0.0021 + field) +
            Math.sin(y * 0.0017 - field * 1.3) +
            Math.sin((x + y) * 0.0011 + field * 0.7)) *
          1.1
        const distance = Math.hypot(x - center.x, y - center.y)
        if (distance < reach) {
          const share = 1 - distance / reach
          // The share grows from 0 at the rim to 1 at the centre; with a reach of 180, a distance
          // of 90 mixes both angles half and half. Adding 1.3 radians to the outward direction,
          // just under a quarter turn, makes threads circle and drift slowly outwards.
          angle = angle * (1 - share) + (Math.atan2(y - center.y, x - center.x) + 1.3) * share
        }
        particle.x += Math.cos(angle) * 1.8 * step
        particle.y += Math.sin(angle) * 1.8 * step
        particle.life -= step
        const isInside = particle.x >= 0 && particle.x <= width && particle.y >= 0 && particle.y <= height
        if (particle.life < 0 || !isInside) {
          particle.x = Math.random() * width
          particle.y = Math.random() * height
          particle.life = 150 + Math.random() * 250
          // Without this a line would be drawn right across the canvas to the new place.
          continue
        }
        const path = paths[particle.bucket]
        path?.moveTo(x, y)
        path?.lineTo(particle.x, particle.y)
      }

      context.lineWidth = 1.4
      context.lineCap = 'round'
      for (const bucket of BUCKETS) {
        context.strokeStyle = rgba(colors[bucket], isLight ? 0.7 : 0.85)
        context.stroke(paths[bucket] ?? new Path2D())
      }
    },
  }
}
