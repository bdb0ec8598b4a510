/** See scripts/threadCode.js. */
declare module '*?thread' {
  const code: string
  export default code
}
