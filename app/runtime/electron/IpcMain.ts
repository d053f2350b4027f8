/*
 * Keeps one handler per channel for requests that expect an answer, while plain messages can
 * travel as events of the emitter it extends.
 */
import { EventEmitter } from 'node:events';

type Handler = (event: object, ...values: unknown[]) => unknown;

/** Electron's `ipcMain`: the request channels. */
export class IpcMain extends EventEmitter {
  private readonly handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) throw new Error(`${channel} has a handler already`);
    this.handlers.set(channel, handler);
  }

  /**
   * Being async, it turns a missing handler or a throwing one into a rejection.
   */
  async invoke(channel: string, event: object, values: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...values);
  }
}
