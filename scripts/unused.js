/** Stands in for optional parts of packages that the application never calls. */
export default null
