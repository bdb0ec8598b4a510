import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, type Plugin, type ResolvedConfig } from 'vite'

const AGENT = fileURLToPath(new URL('../app/agent/worker/agent.ts', import.meta.url))

/**
 * Gives every build the agent that keeps a copy of it on the device. The agent carries the list of the
 * files of this very build with their fingerprints; whatever the server sends that differs belongs to another build.
 */
export function offlineAgent(version: string): Plugin {
  let config: ResolvedConfig
  return {
    name: 'offline-agent',
    configResolved(resolved) {
      config = resolved
    },
    async writeBundle({ dir = '' }, bundle) {
      const names = [...Object.keys(bundle), ...filesIn(config.publicDir)]
      const files = names
        .filter(name => !name.endsWith('.map'))
        .sort()
        .map(name => ({
          // The server sends the entry page with its safety headers at the folder's own address.
          url: name === 'index.html' ? '' : name,
          revision: createHash('sha256')
            .update(readFileSync(join(dir, name)))
            .digest('hex'),
        }))
      await build({
        configFile: false,
        publicDir: false,
        logLevel: 'warn',
        define: { RELEASE: JSON.stringify({ version, files }) },
        build: {
          outDir: dir,
          emptyOutDir: false,
          lib: { entry: AGENT, formats: ['iife'], name: 'agent', fileName: () => 'agent.js' },
        },
      })
      // Last: devices ask for this file to learn that everything else is in place.
      const manifest = {
        version,
        forceUpdate: process.env.FORCE_UPDATE === 'true',
        clearOfflineOnUpdate: process.env.CLEAR_OFFLINE_ON_UPDATE === 'true',
        buildTime: new Date().toISOString(),
      }
      writeFileSync(join(dir, 'version.json'), JSON.stringify(manifest))
    },
  }
}

function filesIn(folder: string): string[] {
  if (!folder) return []
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
}
