/*
 * Lists the busiest processes from Linux's /proc. Processor time is read twice with a pause
 * between, and the difference gives the load; memory comes from the second look. Only the
 * processes that make the list have their command lines read, and passwords in these are hidden
 * before they leave.
 */
import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ProcessSnapshot } from '../../../common/console/health'
import { redact } from '../../../common/text/redact'
import { figureIn, humanSize, percentOf, readMemory, readText } from './machine'

const MOST_ROWS = 40
/** Linux counts processor time in hundredths of a second. */
const TICK_MS = 10

/** The processes that take most, by what they used during `sampleMs`. */
export async function listProcesses(sort: 'cpu' | 'memory', sampleMs: number): Promise<ProcessSnapshot> {
  // Names that are not numbers become NaN and drop out. Without /proc the list is empty, which
  // leads to the note at the end.
  const pids = (await readdir('/proc').catch(() => [])).map(Number).filter(Boolean)
  const before = await Promise.all(pids.map(readUsed))
  await sleep(sampleMs)
  const [{ ram }, accounts] = await Promise.all([readMemory(), readText('/etc/passwd')])
  const users = new Map(
    accounts
      .split('\n')
      .map(line => line.split(':'))
      .map(([name, , id]) => [Number(id), name]),
  )
  const measured = await Promise.all(
    before.map(async ({ pid, usedMs, at }) => {
      const [now, status] = await Promise.all([readUsed(pid), readText(`/proc/${pid}/status`)])
      const memory = (figureIn(status, 'VmRSS') ?? 0) * 1024
      return { pid, status, memory, cpu: percentOf(now.usedMs - usedMs, now.at - at) }
    }),
  )
  // A process that ended meanwhile has an empty status and a load of NaN. A pid taken over by a
  // younger process can give a negative load, and drops out too.
  const top = measured
    .filter(one => one.status && one.cpu >= 0)
    .sort((a, b) => b[sort] - a[sort] || b.memory - a.memory)
    .slice(0, MOST_ROWS)
  const rows = await Promise.all(
    top.map(async ({ pid, status, memory, cpu }) => ({
      pid,
      name: /^Name:\s*(.*)/m.exec(status)?.[1] ?? '',
      cmdline: withoutPasswords(
        (await readText(`/proc/${pid}/cmdline`)).replaceAll('\0', ' ').trim().slice(0, 300),
      ),
      user: users.get(figureIn(status, 'Uid') ?? -1) ?? '',
      cpu_percent: cpu,
      memory_percent: percentOf(memory, ram.total),
      rss_human: humanSize(memory),
    })),
  )
  const generated_at = new Date().toISOString()
  if (pids.length === 0) return { rows, generated_at, note: 'This system does not list its processes.' }
  const isContainer = existsSync('/.dockerenv') || existsSync('/run/.containerenv')
  return {
    rows,
    generated_at,
    source: '/proc',
    note: isContainer ? 'Processes of this container only' : undefined,
  }
}

async function readUsed(pid: number) {
  const stat = await readText(`/proc/${pid}/stat`)
  // The name before the figures may hold blanks and brackets.
  const figures = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
  // The figures start at the third field of the file, so 11 and 12 are fields 14 and 15, user and
  // system time. 150 and 50 ticks make 2000 ms.
  return { pid, usedMs: (Number(figures[11]) + Number(figures[12])) * TICK_MS, at: performance.now() }
}

/**
 * The first pattern hides what follows the user in a URL, but spares a port: "://app:pw@db" loses
 * "pw", while "://host:6379/0" stays. The second hides the value after an option such as "
 * --token=abc", and after -p or -a.
 */
export const withoutPasswords = (line: string) =>
  redact(line)
    .replace(/(:\/\/[^\s:/@]*:)(?!\d+(?:\/|\s|$))[^\s@]+/g, '$1[hidden]')
    .replace(/(\s--?[\w-]*(?:pass|secret|token|key|auth)[\w-]*[\s=]|\s-[pa]\s?)\S+/gi, '$1[hidden]')
