/*
 * Draws a web of drifting points. Each frame first moves all points, then links near pairs and
 * lets a few sparks run along the links, and last paints the points on top. The attracting point
 * joins the web as one more end, so links to it need no code of their own.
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

interface Node {
  x: number
  y: number
  vx: number
  vy: number
  phase: number
  bucket: Bucket
}

const MOST_LINKS = 4
const MOST_SPARKS = 12
const CIRCLE = Math.PI * 2

/** Drifting points that link up with their neighbours and with the pointer. */
export function createNetwork(canvas: HTMLCanvasElement, accents: [string, string], speed: number): Drawing {
  const colors = bucketColors(...accents)
  const target = followPointer(canvas)
  let nodes: Node[] = []

  // Changes speed and place of one node. Walls are left to the caller.
  function move(node: Node, center: { x: number; y: number; pull: number }, step: number) {
    const dx = center.x - node.x
    const dy = center.y - node.y
    const distance = Math.hypot(dx, dy)
    if (distance > 1 && distance < 220) {
      // Dividing by the distance leaves the pure direction, so the pull is equally strong anywhere
      // between 1 and 220 px. The lower bound avoids a division by almost nothing.
      const push = (0.012 * center.pull * step) / distance
      node.vx += dx * push
      node.vy += dy * push
    }
    node.vx *= 0.99
    node.vy *= 0.99
    const pace = Math.hypot(node.vx, node.vy)
    // Friction would bring the nodes to rest, so slow ones get a small random nudge, and fast ones
    // are held to a pace of 1.2.
    if (pace > 1.2) {
      node.vx *= 1.2 / pace
      node.vy *= 1.2 / pace
    } else if (pace < 0.15) {
      node.vx += randomBetween(-0.025, 0.025)
      node.vy += randomBetween(-0.025, 0.025)
    }
    node.x += node.vx * step
    node.y += node.vy * step
  }

  return {
    layOut({ width, height, isNarrow }) {
      // One node for 16000 square pixels, within bounds: 1200 by 800 gives 60, 1920 by 1080 would
      // give 130 and is cut to 84, and a small phone gets 36.
      const length = Math.min(isNarrow ? 52 : 84, Math.max(36, Math.round((width * height) / 16000)))
      nodes = Array.from({ length }, (_, index) => ({
        x: Math.random() * width,
        y: Math.random() * height,
        vx: randomBetween(-0.3, 0.3),
        vy: randomBetween(-0.3, 0.3),
        phase: Math.random() * CIRCLE,
        bucket: bucketOf(index),
      }))
    },
    thinOut: () => cutList(nodes),
    stop: target.stop,
    draw(stage, now, elapsedMs) {
      const { context, width, height, isNarrow, isLight } = stage
      const time = now * speed
      const step = Math.min(elapsedMs / FRAME_MS, 3) * speed
      const center = target.at(stage, now, time)
      const base = isLight ? 0.72 : 0.95
      context.clearRect(0, 0, width, height)

      for (const node of nodes) {
        move(node, center, step)
        if (node.x < 0 || node.x > width) {
          node.vx = -node.vx
          // Turning round is not enough: a node still outside would turn again in the next frame
          // and stick to the edge.
          node.x = Math.min(Math.max(node.x, 0), width)
        }
        if (node.y < 0 || node.y > height) {
          node.vy = -node.vy
          node.y = Math.min(Math.max(node.y, 0), height)
        }
      }

      // The attracting point comes last, so its index is nodes.length, which the wider limit below
      // relies on.
      const ends: Pick<Node, 'x' | 'y' | 'bucket'>[] = [...nodes, { ...center, bucket: 1 }]
      const links = new Uint8Array(ends.length)
      const reach = isNarrow ? 165 : 215
      let sparks = 0
      context.lineWidth = 1
      ends.forEach((from, first) => {
        // Starting behind the first end visits each pair once. A link counts for both ends, and
        // the loop stops as soon as the first has its four.
        for (let second = first + 1; second < ends.length && (links[first] ?? 0) < MOST_LINKS; second++) {
          const to = ends[second]
          if (!to || (links[second] ?? 0) >= MOST_LINKS) continue
          const limit = second === nodes.length ? reach * 1.3 : reach
          const distance = Math.hypot(to.x - from.x, to.y - from.y)
          if (distance >= limit) continue
          links[first] = (links[first] ?? 0) + 1
          links[second] = (links[second] ?? 0) + 1
          // A link fades with its length and reaches 0 at the limit, so links come and go without
          // a jump.
          context.strokeStyle = rgba(colors[from.bucket], (1 - distance / limit) * 0.85 * base)
          context.beginPath()
          context.moveTo(from.x, from.y)
          context.lineTo(to.x, to.y)
          context.stroke()
          // The choice hangs on the indexes and not on chance, so a spark stays on its link from
          // frame to frame as long as the cap of 12 leaves room.
          if (sparks >= MOST_SPARKS || (first + second) % 7) continue
          sparks++
          // The place along the link, from 0 to 1: at speed 1 a spark needs about 4.5 seconds, and
          // the indexes keep the sparks from running in step.
          const way = (time * 0.00022 + first * 0.17 + second * 0.11) % 1
          context.fillStyle = rgba(colors[to.bucket], base * 0.85)
          context.beginPath()
          context.arc(from.x + (to.x - from.x) * way, from.y + (to.y - from.y) * way, 1.5, 0, CIRCLE)
          context.fill()
        }
      })

      for (const { x, y, phase, bucket } of nodes) {
        const pulse = 0.75 + Math.sin(time * 0.0015 + phase) * 0.25
        context.fillStyle = rgba(colors[bucket], base * pulse)
        context.beginPath()
        context.arc(x, y, 2.3, 0, CIRCLE)
        context.fill()
        if (bucket !== 0) continue
        context.strokeStyle = rgba(colors[bucket], base * 0.25 * pulse)
        context.beginPath()
        context.arc(x, y, 5 + 2 * pulse, 0, CIRCLE)
        context.stroke()
      }
    },
  }
}
