import packageJson from '../../package.json' with { type: 'json' };

/**
 * What pages import from packages, named before the first page asks: a package found later makes the
 * development server prepare all anew and reload the page, in the middle of a test as well.
 */
export const packagesOfPages = Object.keys(packageJson.dependencies)
  .filter(name => !/^electron|^@fontsource|^@tiptap\/pm$/.test(name))
  .concat('react-dom/client', 'react/jsx-runtime', 'react/jsx-dev-runtime');
