/*
 * Gives the pages two objects in their window: a bridge whose methods pass requests on to the main
 * process and return its answers as promises, and the build's environment flags. Messages the
 * other way go through one table of subscriptions, from which a page gets a number instead of the
 * listener itself. A setup invitation that comes while nobody listens is held and handed over
 * after the next subscription.
 */
import { contextBridge, type IpcRendererEvent, ipcRenderer } from 'electron';
import {
  type BuildEnv,
  type DeepLinkSetupPayload,
  type DesktopBridge,
  type HostChannel,
  type HostMessage,
  VALID_CHANNELS,
} from '../shared/bridgeTypes';

type Wrapped = (event: IpcRendererEvent, ...values: unknown[]) => void;

const ask = (channel: HostChannel) => () => ipcRenderer.invoke(channel);
const askWith = (channel: HostChannel) => (argument: unknown) => ipcRenderer.invoke(channel, argument);

/**
 * Removal needs the very function that ipcRenderer.on was given, so it is kept here under the
 * number the page holds.
 */
const _listenerMap = new Map<number, { channel: HostMessage; wrapped: Wrapped }>();
let _listenerId = 0;

const isValid = (channel: HostMessage) => VALID_CHANNELS.includes(channel);

const listenersOf = (channel: HostMessage) =>
  [..._listenerMap.values()].filter(entry => entry.channel === channel).map(entry => entry.wrapped);

// An invitation may come before the screen for it is there: it waits for the first one that listens.
let heldSetup: DeepLinkSetupPayload | undefined;
ipcRenderer.on('deep-link:setup', (_event, payload: DeepLinkSetupPayload) => {
  if (listenersOf('deep-link:setup').length === 0) heldSetup = payload;
});

/**
 * Empties the slot before calling anybody, so an invitation is handed over once: of two
 * subscriptions made in one go, the first timer serves both and the second finds nothing.
 */
function handOverSetup(): void {
  const listeners = listenersOf('deep-link:setup');
  if (!heldSetup || listeners.length === 0) return;
  const payload = heldSetup;
  heldSetup = undefined;
  for (const listener of listeners) listener({} as IpcRendererEvent, payload);
}

function subscribe(channel: HostMessage, wrapped: Wrapped): number {
  const id = ++_listenerId;
  _listenerMap.set(id, { channel, wrapped });
  ipcRenderer.on(channel, wrapped);
  // Later, so that the caller has its identifier first.
  if (channel === 'deep-link:setup') setTimeout(handOverSetup);
  return id;
}

/**
 * A number given out for another channel removes nothing and yields false, as does one already
 * used.
 */
function unsubscribe(channel: HostMessage, id: number): boolean {
  const entry = _listenerMap.get(id);
  if (entry?.channel !== channel) return false;
  ipcRenderer.removeListener(channel, entry.wrapped);
  return _listenerMap.delete(id);
}

const desktopBridge: DesktopBridge = {
  auth: {
    login: askWith('auth:login'),
    logout: ask('auth:logout'),
    getCurrentUser: ask('auth:getCurrentUser'),
  },
  dashboard: {
    switch: askWith('dashboard:switch'),
  },
  data: {
    save: (key, value) => ipcRenderer.invoke('data:save', { key, value }),
    get: askWith('data:get'),
    delete: askWith('data:delete'),
  },
  system: {
    getInfo: ask('system:getInfo'),
    isOnline: ask('system:isOnline'),
    openExternal: askWith('system:openExternal'),
    fetchDocument: askWith('system:fetchDocument'),
    saveDocument: askWith('system:saveDocument'),
    pickSaveTarget: askWith('system:pickSaveTarget'),
    saveRemoteToTarget: askWith('system:saveRemoteToTarget'),
  },
  invoice: {
    printToPDF: askWith('invoice:printToPDF'),
    // Null and undefined become an empty text here, not the words "null" or "undefined".
    htmlToPDF: html => ipcRenderer.invoke('invoice:htmlToPDF', { html: String(html ?? '') }),
    savePDF: askWith('invoice:savePDF'),
    saveFile: askWith('invoice:saveFile'),
    print: ask('invoice:print'),
  },
  print: {
    listPrinters: ask('print:listPrinters'),
    label: askWith('print:label'),
    document: askWith('print:document'),
    rawToPrinter: askWith('print:rawToPrinter'),
  },
  deepLink: {
    onSetup: listener =>
      subscribe('deep-link:setup', (_event, payload) => listener(payload as DeepLinkSetupPayload)),
    removeSetupListener: id => {
      unsubscribe('deep-link:setup', id);
    },
  },
  // Listeners get the values without the Electron event. An unknown channel yields undefined, and
  // nothing is registered.
  on: (channel, listener) =>
    isValid(channel) ? subscribe(channel, (_event, ...values) => listener(...values)) : undefined,
  removeListener: (channel, id) => isValid(channel) && unsubscribe(channel, id),
  // Goes through the numbers of all channels and relies on unsubscribe to pass over those of
  // others.
  removeAllListeners: channel => {
    for (const id of [..._listenerMap.keys()]) unsubscribe(channel, id);
  },
};

const buildEnv: BuildEnv = {
  isDevelopment: process.env.NODE_ENV === 'development',
  isProduction: process.env.NODE_ENV === 'production',
};

contextBridge.exposeInMainWorld('desktopBridge', desktopBridge);
contextBridge.exposeInMainWorld('buildEnv', buildEnv);
