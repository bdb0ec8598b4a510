/**
 * `import code from './job?thread'` gives that module with all that it imports as one script, for
 * `new Worker(code, { eval: true })` or the input of another process. Node runs no TypeScript, and this way tests start the
 * same thread as the server.
 */
export const threadCode = () => ({
  name: 'thread-code',
  enforce: 'pre',
  async load(id) {
    if (!id.endsWith('?thread')) return
    // Only now: scripts import this file before the packages are installed.
    const { build } = await import('vite')
    const { output } = await build({
      configFile: false,
      publicDir: false,
      logLevel: 'warn',
      ssr: { noExternal: true },
      build: {
        ssr: id.replace('?thread', ''),
        target: 'node20',
        write: false,
        rolldownOptions: { output: { format: 'cjs' } },
      },
    })
    for (const file of output[0].moduleIds) if (!file.startsWith('\0')) this.addWatchFile(file)
    return `export default ${JSON.stringify(output[0].code)}`
  },
})
