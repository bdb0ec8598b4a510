/*
 * Measures processor, memory, disk and the server's own process, and formats the figures for
 * people. Where a control group sets a limit, processor and memory are counted against it,
 * otherwise against the whole machine. Processor counters only grow, so measureMachine needs two
 * readings of readCpuTimes and works with their difference.
 */
import { readFile, statfs } from 'node:fs/promises'
import os from 'node:os'
import type { SystemMetrics, Usage } from '../../../common/console/health'

/** '' where the machine has no such file. */
export const readText = (path: string) => readFile(path, 'utf8').catch(() => '')

/** The number behind a name in one of the system's lists, such as "Threads: 11". */
export function figureIn(text: string, name: string): number | undefined {
  // The colon is optional, so that both "Threads: 11" and "usage_usec 123" are found, at the start
  // of any line.
  const found = new RegExp(`^${name}:?\\s+(\\d+)`, 'm').exec(text)
  return found ? Number(found[1]) : undefined
}

export function humanSize(bytes: number): string {
  // Ten bits make one step: 1536 has a logarithm of about 10.6, so step 1 and "1.5 KB". The inner
  // maximum keeps 0 from giving minus infinity.
  const step = Math.min(4, Math.floor(Math.log2(Math.max(1, bytes)) / 10))
  return `${(bytes / 1024 ** step).toFixed(step ? 1 : 0)} ${['B', 'KB', 'MB', 'GB', 'TB'][step]}`
}

export const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.round((part / whole) * 1000) / 10 : 0

/**
 * The percentage is of used and free together, which may be less than the total: 50 used and 40
 * free of 100 give 55.6.
 */
const usageOf = (used: number, free: number, total = used + free): Usage => ({
  percent: percentOf(used, used + free),
  total,
  used_human: humanSize(used),
  total_human: humanSize(total),
  available_human: humanSize(free),
  free_human: humanSize(free),
})

const GROUP = '/sys/fs/cgroup'

/** Counters in milliseconds, of the container where that has a limit. Two of them give the load in between. */
export async function readCpuTimes() {
  // "200000 100000" means 2 cores. "max" becomes NaN and a missing file 0, and neither passes as a
  // limit.
  const [quota = 0, period = 1] = (await readText(`${GROUP}/cpu.max`)).split(' ').map(Number)
  const groupUs = quota > 0 ? figureIn(await readText(`${GROUP}/cpu.stat`), 'usage_usec') : undefined
  const at = performance.now()
  const own = process.cpuUsage()
  const shared = { at, own: (own.user + own.system) / 1000 }
  // `all` is what the allowed cores could have worked by this clock: 1000 ms at 2 cores add 2000.
  // Only differences of it mean anything.
  if (groupUs !== undefined)
    return { ...shared, cores: quota / period, busy: groupUs / 1000, all: (at * quota) / period }
  const times = os.cpus().map(cpu => cpu.times)
  const busy = times.reduce((sum, { user, nice, sys, irq }) => sum + user + nice + sys + irq, 0)
  return { ...shared, cores: times.length, busy, all: times.reduce((sum, { idle }) => sum + idle, busy) }
}
export type CpuTimes = Awaited<ReturnType<typeof readCpuTimes>>

export async function readMemory(): Promise<{ ram: Usage; swap?: Usage }> {
  const [info = '', limit, current, group = ''] = await Promise.all(
    ['/proc/meminfo', `${GROUP}/memory.max`, `${GROUP}/memory.current`, `${GROUP}/memory.stat`].map(readText),
  )
  // A limit of "max" is NaN, which fails both comparisons, and one above the machine's memory
  // limits nothing.
  const isLimited = Number(limit) > 0 && Number(limit) < os.totalmem()
  const total = isLimited ? Number(limit) : os.totalmem()
  // Files that are only kept at hand give way when memory is needed.
  const used = isLimited ? Number(current) - (figureIn(group, 'inactive_file') ?? 0) : total - os.freemem()
  const swap = figureIn(info, 'SwapTotal')
  const freeSwap = figureIn(info, 'SwapFree') ?? 0
  // The swap figures come in kilobytes, hence the factor.
  return {
    ram: usageOf(used, total - used),
    swap: swap === undefined ? undefined : usageOf((swap - freeSwap) * 1024, freeSwap * 1024),
  }
}

export async function measureMachine(before: CpuTimes, now: CpuTimes): Promise<SystemMetrics> {
  const [memory, disk, status] = await Promise.all([
    readMemory(),
    statfs('/').catch(() => {}),
    readText('/proc/self/status'),
  ])
  return {
    cpu: { percent: percentOf(now.busy - before.busy, now.all - before.all), cores_logical: now.cores },
    memory,
    disk: disk
      ? {
          root: usageOf(
            (disk.blocks - disk.bfree) * disk.bsize,
            disk.bavail * disk.bsize,
            disk.blocks * disk.bsize,
          ),
        }
      : {},
    process: {
      pid: process.pid,
      rss_human: humanSize(process.memoryUsage.rss()),
      num_threads: figureIn(status, 'Threads'),
      cpu_percent: percentOf(now.own - before.own, now.at - before.at),
    },
    system: {
      hostname: os.hostname(),
      os: `${os.type()} ${os.release()}`,
      runtime: `Node.js ${process.versions.node}`,
    },
  }
}
