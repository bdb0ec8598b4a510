import { build, installPackages } from './setup.js'

await installPackages()
await build()

process.env.NODE_ENV = 'production'
process.setSourceMapsEnabled(true)
await import('../dist/server/main.js')
