import { threadCode } from './threadCode.js'

/** Node runs no TypeScript, so the server becomes one file of JavaScript. Its packages stay where they are. */
export const serverBuild = outDir => ({
  configFile: false,
  publicDir: false,
  plugins: [threadCode()],
  build: { ssr: 'server/main.ts', outDir, target: 'node20', sourcemap: true, emptyOutDir: true },
})
