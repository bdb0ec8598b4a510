/** The version of the running build. */
export { version as APP_VERSION } from '../../package.json'
