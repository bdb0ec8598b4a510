import { spawnSync } from 'node:child_process'
import { closeSync, constants, fsyncSync, openSync, readFileSync } from 'node:fs'
import { chmod, chown, mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { DatabaseStartError, preparePrograms, type RunAs } from './postgresPrograms'

export interface PostgresFolder {
  path: string
  /** The open folder. The database gets it as its file 3 and needs no right to the folders above. */
  handle: number
  runAs: RunAs
  programs: string
}

/** How PostgreSQL names its own folder, which it may not reach by path (a clone in /root). */
export const folderAsFile3 = (path: string) => (process.platform === 'linux' ? '/proc/self/fd/3' : path)

/** The data folder with a database in it, which is made when there is none. */
export async function preparePostgresFolder(path: string): Promise<PostgresFolder> {
  const runAs = await userOf(path)
  const programs = await preparePrograms(runAs)
  if (!(await stat(path).catch(() => null))) await createDatabase(path, programs, runAs)
  try {
    // A backup that lay on a stick or a share comes back open to everybody, and PostgreSQL refuses such a folder.
    if ((await stat(path)).mode & 0o027) await chmod(path, 0o700)
    return { path, handle: openSync(path, constants.O_RDONLY), runAs, programs }
  } catch {
    throw new DatabaseStartError(
      `${path} belongs to another user: start the server as that user, or as root, or choose another DATA_DIR.`,
    )
  }
}

/** Under root the database runs as the owner of its files, and a new one as postgres or nobody. */
async function userOf(path: string): Promise<RunAs> {
  if (process.getuid?.() !== 0) return {}
  const owner = await stat(path).catch(() => null)
  if (owner && owner.uid !== 0) return { uid: owner.uid, gid: owner.gid }

  const users = readFileSync('/etc/passwd', 'utf8')
  const user = users.match(/^postgres:[^:]*:(\d+):(\d+)/m) ?? users.match(/^nobody:[^:]*:(\d+):(\d+)/m)
  if (!user) throw new DatabaseStartError('The database needs an ordinary user, and this machine has none.')
  const runAs = { uid: Number(user[1]), gid: Number(user[2]) }
  // A folder that root restored from a backup.
  if (owner) spawnSync('chown', ['-R', `${runAs.uid}:${runAs.gid}`, path])
  return runAs
}

/** A folder only takes its final name when the database in it is complete. */
async function createDatabase(path: string, programs: string, runAs: RunAs): Promise<void> {
  const unfinished = `${path}.new`
  await rm(unfinished, { recursive: true, force: true })
  await mkdir(unfinished, { mode: 0o700 })
  if (runAs.uid !== undefined && runAs.gid !== undefined) await chown(unfinished, runAs.uid, runAs.gid)

  const handle = openSync(unfinished, constants.O_RDONLY)
  const text = ['--encoding=UTF8', '--locale=C', '--locale-provider=builtin', '--builtin-locale=C.UTF-8']
  const access = ['--username=tavro', '--auth=trust', '--no-instructions']
  const made = spawnSync(join(programs, 'initdb'), ['-D', folderAsFile3(unfinished), ...text, ...access], {
    ...runAs,
    cwd: '/',
    env: {},
    stdio: ['ignore', 'ignore', 'pipe', handle],
    encoding: 'utf8',
  })
  closeSync(handle)
  if (made.status !== 0)
    throw new DatabaseStartError(
      `The database could not be made in ${path}: ${made.error ?? made.stderr.trim()}`,
    )

  await rename(unfinished, path)
  const parent = openSync(dirname(path), constants.O_RDONLY)
  fsyncSync(parent)
  closeSync(parent)
}
