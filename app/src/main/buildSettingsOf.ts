/** What differs from one installation to the next, fixed when an installed application is built. */
export interface BuildSettings {
  /** Encrypts the settings store. */
  storeKey: string;
  /** Pages may open this domain and its hosts in the system browser … */
  organisationDomain: string;
  /** … and the hosts below this one. */
  deliveryDomain: string;
  /** Server addresses, written into every page. */
  pages: Record<string, unknown>;
}

/** Reads build settings from the environment: when an application is built, and whenever one is developed. */
export function readBuildSettings(environment: NodeJS.ProcessEnv): BuildSettings {
  const pages = JSON.parse(environment.VELTO_SETTINGS || '{}') as Record<string, unknown>;
  return {
    storeKey: environment.VELTO_STORE_KEY ?? '',
    organisationDomain: environment.VELTO_ORGANISATION_DOMAIN ?? '',
    deliveryDomain: String(environment.VELTO_DELIVERY_DOMAIN ?? pages.deliveryDomain ?? ''),
    pages,
  };
}
