import { execFileSync } from 'node:child_process'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import packageJson from './package.json' with { type: 'json' }
import { offlineAgent } from './scripts/offlineAgent.ts'

/**
 * The release, the day and the time of the last commit, as in 1.20260115.930: every state has its own version, and
 * building the same state again gives the same one, so that tills update only when there is something new.
 */
function buildVersion(): string {
  try {
    // The clone may belong to another user than the one who starts it.
    const command = ['-c', 'safe.directory=*', 'log', '-1', '--format=%cI']
    const committedAt = execFileSync('git', command, { cwd: import.meta.dirname, stdio: 'pipe' })
    const [day = '', time = ''] = new Date(String(committedAt).trim()).toISOString().split('T')
    return [
      packageJson.version.split('.')[0],
      day.replaceAll('-', ''),
      Number(time.slice(0, 5).replace(':', '')),
    ].join('.')
  } catch {
    return packageJson.version
  }
}

/** `TAVRO_SHELL=windows npm run dev` (or `android`) shows the application as it is inside that shell. */
const shells = {
  windows: `import { installWindowsShell } from '/app/outside/shells/windowsShell.ts'
    installWindowsShell({ capabilities: ['windowControls', 'fullscreen', 'windowState', 'siteSelection', 'windowsStartup'] })`,
  android: `import { installAndroidShell } from '/app/outside/shells/androidShell.ts'
    installAndroidShell()`,
}

const version = buildVersion()

export default defineConfig({
  // The slot of the application follows from this path, see app/foundation/slot.ts.
  base: '/app/',
  envPrefix: ['VITE_', 'BUILD_PLATFORM'],
  plugins: [
    react(),
    tailwind(),
    {
      name: 'build-version',
      transformIndexHtml: html => html.replace('%BUILD_VERSION%', version),
    },
    offlineAgent(version),
    {
      // `TAVRO_PRINTER=9753 npm run dev` gives the shop a print service on that port, which shows its paper there.
      name: 'printer-stand-in',
      apply: 'serve',
      async configureServer(server) {
        const port = Number(process.env.TAVRO_PRINTER)
        if (!port) return
        const { startPrintService } = await server.ssrLoadModule('/outside/printer/printService.ts')
        console.log(`Receipts are shown at http://${(await startPrintService(port)).address}/`)
      },
    },
    {
      name: 'shell-stand-in',
      apply: 'serve',
      transformIndexHtml: () =>
        Object.entries(shells)
          .filter(([name]) => name === process.env.TAVRO_SHELL)
          .map(([, children]) => ({
            tag: 'script',
            attrs: { type: 'module' },
            children,
            injectTo: 'head-prepend',
          })),
    },
  ],
  // jsPDF names these for turning pages into PDFs, which it does not do here: every till would keep them offline.
  resolve: {
    alias: Object.fromEntries(
      ['html2canvas', 'canvg', 'dompurify'].map(name => [name, `${import.meta.dirname}/scripts/unused.js`]),
    ),
  },
  // Files of earlier builds stay for tills that are still open; scripts/build.js removes them after a month.
  build: {
    outDir: 'dist/app',
    emptyOutDir: false,
    target: 'es2022',
    chunkSizeWarningLimit: 800,
    modulePreload: {
      // Further pages come from the offline copy, where a link for each of their files only holds up the page.
      resolveDependencies: (_file, files, { hostId, hostType }) =>
        hostType === 'html' || hostId.includes('assets/index-') ? files : [],
    },
  },
  worker: { format: 'es' },
})
