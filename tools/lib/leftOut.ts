/** Stands in for parts of packages that the application never calls. */
export default undefined;
