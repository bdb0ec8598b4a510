/*
 * Draws hundreds of short dashes, each tied to a home by a spring. A layout spreads the homes over
 * a loose grid; each draw then gathers hands and waves into one Moment, moves the particles by
 * whole steps and strokes them by colour. Words on the page do not affect the movement: dashes
 * near them are just not drawn. The cap outlives a layout, so a picture that was thinned out stays
 * thin after a resize.
 */
import { BUCKETS, type Bucket, bucketColors, type Drawing, FRAME_MS, type Stage } from './stage'
import { type Attractor, trackTouches, type Wave } from './touch'
import { watchWords } from './words'

interface Particle {
  homeX: number
  homeY: number
  x: number
  y: number
  vx: number
  vy: number
  phase: number
  size: number
  angle: number
  length: number
  bucket: Bucket
}

const MOST = 420
const FEWEST = 100
/** More than half the longest dash. */
const CLEAR_OF_WORDS_PX = 14
const CIRCLE = Math.PI * 2

/** What differs on a phone, where a finger covers much of the picture. */
const MANNERS = {
  compact: { waveMs: 900, wavePace: 0.7, waveWidth: 34 },
  roomy: { waveMs: 700, wavePace: 0.5, waveWidth: 50 },
}

/**
 * What is the same for all particles during one draw, worked out once and shared by its steps.
 */
interface Moment {
  now: number
  field: number
  isCompact: boolean
  isIdle: boolean
  attractors: Attractor[]
  reach: number
  waves: Wave[]
}

/** Short dashes that float in place, are pushed aside by a hand and return to their homes. */
export function createParticles(
  canvas: HTMLCanvasElement,
  accents: [string, string],
  speed: number,
): Drawing {
  const colors = bucketColors(...accents).map(channels => `rgb(${channels.join(',')})`)
  const hands = trackTouches(canvas, speed)
  const words = watchWords(canvas)
  let particles: Particle[] = []
  let cap = MOST
  let isCompact = false

  function layOut({ width, height, isNarrow }: Stage) {
    isCompact = isNarrow && matchMedia('(pointer: coarse)').matches
    hands.layOut(isCompact)
    const count = Math.min(cap, isCompact ? 140 : isNarrow ? 180 : MOST)
    // The side of a square that each particle gets: 1200 by 700 px for 420 particles gives 2000
    // square pixels, so about 45 px and 27 columns.
    const cell = Math.sqrt((width * height) / count)
    const columns = Math.ceil(width / cell)
    particles = Array.from({ length: count }, (_, index) => {
      // A random shift of up to 0.7 of a cell hides the grid and still keeps the homes apart.
      const homeX = ((index % columns) + Math.random() * 0.7) * cell
      const homeY = (Math.floor(index / columns) + Math.random() * 0.7) * cell
      const diagonal = (homeX / width) * 0.5 + (homeY / height) * 0.5
      // Colours run from the top left to the bottom right. In the middle the value is 2, give or
      // take 0.4, so buckets 1 and 2 mix there instead of meeting at a hard line.
      const bucket = Math.floor(diagonal * 4 + (Math.random() - 0.5) * 0.8)
      return {
        homeX,
        homeY,
        x: homeX,
        y: homeY,
        vx: 0,
        vy: 0,
        phase: Math.random(),
        size: 0.6 + Math.random() * 0.8,
        angle: 0,
        length: 3,
        bucket: Math.min(3, Math.max(0, bucket)) as Bucket, // Held between 0 and 3 just here.
      }
    })
  }

  return {
    layOut,
    thinOut(stage) {
      if (particles.length <= FEWEST) return false
      // Counted from the particles in use and not from the old cap, which may lie far above them
      // on a phone. From 420 it goes to 294, 205, 143 and 100, and then the answer is false.
      cap = Math.max(FEWEST, Math.floor(particles.length * 0.7))
      layOut(stage)
      return true
    },
    stop: hands.stop,
    draw(stage, now, elapsedMs) {
      const { context, width, height, isNarrow, isLight } = stage
      const { isIdle, list } = hands.attractors(stage, now)
      const moment: Moment = {
        now,
        field: now * 0.0004 * speed,
        isCompact,
        isIdle,
        attractors: list,
        reach: isCompact ? (isIdle ? 88 : 115) : isNarrow ? 135 : 165,
        waves: hands.waves(now, MANNERS[isCompact ? 'compact' : 'roomy'].waveMs),
      }
      // Whole steps keep the spring below the same at any frame rate. At least one is taken, since
      // a short frame at a slow speed could round to none, and at most three after a pause.
      const steps = Math.min(3, Math.max(1, Math.round((elapsedMs / FRAME_MS) * speed)))
      for (let step = 0; step < steps; step++) for (const particle of particles) move(particle, moment)

      context.clearRect(0, 0, width, height)
      context.lineCap = 'round'
      context.lineWidth = isNarrow ? 1.5 : 1.8
      context.globalAlpha = isLight ? 0.6 : 0.7
      const paths = BUCKETS.map(() => new Path2D())
      // Comes before the distances are asked for, so that they are measured for this frame.
      words.look(now)
      for (const { x, y, angle, length, bucket } of particles) {
        if (words.distanceAt(x, y) < CLEAR_OF_WORDS_PX) continue
        const dx = (Math.cos(angle) * length) / 2
        const dy = (Math.sin(angle) * length) / 2
        paths[bucket]?.moveTo(x - dx, y - dy)
        paths[bucket]?.lineTo(x + dx, y + dy)
      }
      paths.forEach((path, bucket) => {
        context.strokeStyle = colors[bucket] ?? ''
        context.stroke(path)
      })
      context.globalAlpha = 1
    },
  }
}

/**
 * Takes one step for one particle: hands and waves change its speed, the spring pulls it back, and
 * then place, angle and length follow. It changes the particle in place, and draw may call it up
 * to three times per frame.
 */
function move(particle: Particle, moment: Moment): void {
  const { now, field, isCompact, isIdle, attractors, reach, waves } = moment
  const { homeX, homeY, phase } = particle
  const calm = isIdle && isCompact ? 0.72 : 1
  const driftX =
    (Math.sin(homeX * 0.004 + field * 1.2 + phase) * 14 + Math.sin(homeY * 0.006 - field) * 10) * calm
  const driftY =
    (Math.cos(homeY * 0.005 + field * 1.1) * 14 + Math.cos(homeX * 0.003 + field * 0.8) * 10) * calm
  let influence = 0

  for (const { x, y, vx, vy, strength } of attractors) {
    const dx = particle.x - x
    const dy = particle.y - y
    const square = dx * dx + dy * dy
    // Comparing squares saves the root for the many particles out of reach, and leaving out the
    // nearest pixel avoids dividing by zero.
    if (square <= 1 || square >= reach * reach) continue
    const distance = Math.sqrt(square)
    const share = 1 - distance / reach
    const ux = dx / distance
    const uy = dy / distance
    // The side on which the swirl runs along with the movement of the hand, so a particle is not
    // swept against it.
    const turn = ux * vy - uy * vx > 0 ? 1 : -1
    // Pushed away, swirled and dragged along.
    particle.vx += (ux * 3.2 - uy * turn * 1.4) * share ** 2 * strength + vx * share ** 2 * 0.2
    particle.vy += (uy * 3.2 + ux * turn * 1.4) * share ** 2 * strength + vy * share ** 2 * 0.2
    influence += share
  }

  const { waveMs, wavePace, waveWidth } = MANNERS[isCompact ? 'compact' : 'roomy']
  for (const wave of waves) {
    const dx = particle.x - wave.x
    const dy = particle.y - wave.y
    const distance = Math.hypot(dx, dy)
    const age = now - wave.startedAt
    // A wave is a ring that grows with its age. In the roomy manner it has a radius of 100 px
    // after 200 ms and touches what lies between 50 and 150 px, strongest on the ring itself.
    const share = 1 - Math.abs(distance - age * wavePace) / waveWidth
    if (distance <= 1 || share <= 0) continue
    const rest = Math.max(0, 1 - age / waveMs)
    const push = (share ** 2 * (isCompact ? 2.8 * Math.sqrt(rest) : 7 * rest) * wave.strength) / distance
    particle.vx += dx * push
    particle.vy += dy * push
    influence += share * 0.5
  }

  // A spring towards the drifting home, with 14 % of the speed lost per step so that the particle
  // settles instead of swinging on.
  particle.vx = (particle.vx + (homeX + driftX - particle.x) * 0.04) * 0.86
  particle.vy = (particle.vy + (homeY + driftY - particle.y) * 0.04) * 0.86
  let pace = Math.hypot(particle.vx, particle.vy)
  if (pace > 18) {
    particle.vx *= 18 / pace
    particle.vy *= 18 / pace
    pace = 18
  }
  particle.x += particle.vx
  particle.y += particle.vy

  // Almost at rest, the direction of the speed is mere jitter, so the dash turns with the drift
  // instead.
  const wanted = pace > 0.35 ? Math.atan2(particle.vy, particle.vx) : Math.atan2(driftY, driftX)
  const difference = wanted - particle.angle
  // Takes the shorter way round: a difference of 3.5 radians becomes -2.78, so a dash does not
  // spin almost a full turn.
  const shortest = difference - Math.round(difference / CIRCLE) * CIRCLE
  particle.angle += shortest * (influence > 0 || pace > 0.8 ? 0.4 : 0.1)
  // The longest dash is (2.5 + 13) * 1.4 = 21.7 px. Half of that is under 11, which the distance
  // kept from words has to exceed.
  particle.length = (2.5 + Math.min(pace * 2.6, 13)) * particle.size * (isIdle && isCompact ? 0.78 : 1)
}
