/** Translates between the addresses that the host knows and those that a browser can load. */
export class Addresses {
  private constructor(private readonly pairs: readonly (readonly [app: string, web: string])[]) {}

  /** For a Chromium that finds these names through its resolver rules: their storage outlives a changed port. */
  static ofNames(): Addresses {
    return new Addresses(HOSTS.map(host => [`app://${host}`, `http://${host}.localhost`]));
  }

  /** For an ordinary browser, which needs the port. */
  static ofPort(port: number): Addresses {
    return new Addresses(
      HOSTS.map(host => [
        `app://${host}`,
        host === 'dashboard' ? `http://localhost:${port}` : `http://${host}.localhost:${port}`,
      ]),
    );
  }

  static resolverRules(port: number): string {
    return HOSTS.map(host => `MAP ${host}.localhost:80 127.0.0.1:${port}`).join(', ');
  }

  toWeb(text: string): string {
    return this.pairs.reduce((result, [app, web]) => replaceOrigin(result, app, web), text);
  }

  toApp(text: string): string {
    return this.pairs.reduce((result, [app, web]) => replaceOrigin(result, web, app), text);
  }

  /** The host's name for the site that a request's Host header names. */
  appHost(header: string | undefined): string | undefined {
    const pair = this.pairs.find(([, web]) => web === `http://${header}`);
    return pair?.[0].slice('app://'.length);
  }
}

const HOSTS = ['dashboard', 'support', 'document'] as const;

/** Replaces an origin wherever it is one: "http://localhost:80" is no part of "http://localhost:8080". */
function replaceOrigin(text: string, from: string, to: string): string {
  const pattern = from.replace(/[.]/g, '\\.');
  return text.replace(new RegExp(`${pattern}(?![\\w.:-])`, 'g'), to);
}
