import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  // The slot of the application follows from this path, see app/foundation/slot.ts.
  base: '/app/',
  plugins: [react(), tailwind()],
  // Files of earlier builds stay for tills that are still open; scripts/build.js removes them after a month.
  build: { outDir: 'dist/app', emptyOutDir: false, target: 'es2022', chunkSizeWarningLimit: 800 },
  worker: { format: 'es' },
})
