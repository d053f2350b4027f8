/**
 * What pages and host say to each other. Pages reach the host through `desktopBridge` alone, and each of its
 * methods sends one request on one channel. Everything that crosses is copied: plain records, lists and bytes.
 */

/** Pages send lists made from their byte arrays; a byte array is taken as well. */
export type Bytes = readonly number[] | Uint8Array;

/** The answer of every channel that saves or prints; a field is there only where the channel gives it. */
export interface HostActionResult {
  success: boolean;
  /** Why it failed. Absent when the user closed the dialog. */
  error?: string;
  /** The user closed the dialog without choosing. */
  canceled?: boolean;
  /** The path written. */
  filePath?: string;
  /** The rendered document. */
  pdfBuffer?: Uint8Array;
  /** One-time token of a picked place, and the name of the file or folder picked. */
  token?: string;
  name?: string;
  /** Outcome of a download to a picked place. */
  saved?: number;
  failed?: string[];
  path?: string;
  printers?: Printer[];
  /** This way of printing is not offered. */
  unsupported?: boolean;
}

export interface Credentials {
  username: string;
  role: string;
  id?: string | null;
}

export interface CurrentUser {
  id: string | null;
  name: string;
  role: string;
  /** When it was recorded, in milliseconds since 1970. */
  timestamp: number;
}

export interface LoginAnswer {
  success: boolean;
  user?: CurrentUser;
  error?: string;
}

export interface SwitchAnswer {
  success: boolean;
  role?: string;
  error?: string;
}

export interface SystemInfo {
  platform: string;
  hostname: string;
  version: string;
  runtimeVersion: string;
}

export interface OpenExternalAnswer {
  ok: boolean;
  reason?: string;
}

export interface FetchDocumentAnswer extends OpenExternalAnswer {
  base64?: string;
  contentType?: string;
}

export interface SaveDocumentRequest {
  base64: string;
  defaultFilename?: string;
}

export interface PickSaveTargetRequest {
  kind: 'file' | 'folder';
  defaultName?: string;
}

export interface RemoteFile {
  url: string;
  filename?: string;
}

export interface SaveRemoteRequest {
  token: string;
  files: RemoteFile[];
}

export interface PrintToPdfRequest {
  defaultFilename?: string;
  title?: string;
  invoiceNumber?: string | number;
}

export interface SavePdfRequest {
  pdfBuffer: Bytes;
  defaultFilename?: string;
}

export interface SaveFileRequest {
  buffer: Bytes;
  defaultFilename?: string;
}

export interface Printer {
  /** The name to print to. */
  name: string;
  displayName: string;
  isDefault: boolean;
  status: number;
}

export interface LabelRequest {
  html: string;
  /** The default printer when absent or empty. */
  deviceName?: string;
  silent?: boolean;
  /** In micrometres: a 50 by 25 mm label is 50000 by 25000. */
  pageSize?: { width: number; height: number };
  /** 1 to 20. */
  copies?: number;
}

export interface PrintedPage {
  /** A JPEG or PNG image as a Base64 data address. */
  src: string;
  landscape?: boolean;
}

export interface DocumentRequest {
  title?: string;
  pages: PrintedPage[];
}

/** The invitation of a surveillance administrator, from a link that opened the application. */
export interface DeepLinkSetupPayload {
  token: string;
  email: string;
}

/** Every request channel: what a page sends and what it gets. */
export interface HostChannels {
  'auth:login': { argument: Credentials; answer: LoginAnswer };
  'auth:logout': { argument: undefined; answer: { success: boolean } };
  'auth:getCurrentUser': { argument: undefined; answer: CurrentUser | null };
  'dashboard:switch': { argument: string; answer: SwitchAnswer };
  'data:save': { argument: { key: string; value: unknown }; answer: { success: boolean; error?: string } };
  'data:get': { argument: string; answer: unknown };
  'data:delete': { argument: string; answer: { success: boolean; error?: string } };
  'system:getInfo': { argument: undefined; answer: SystemInfo };
  'system:isOnline': { argument: undefined; answer: boolean };
  'system:openExternal': { argument: string; answer: OpenExternalAnswer };
  'system:fetchDocument': { argument: string; answer: FetchDocumentAnswer };
  'system:saveDocument': { argument: SaveDocumentRequest; answer: HostActionResult };
  'system:pickSaveTarget': { argument: PickSaveTargetRequest; answer: HostActionResult };
  'system:saveRemoteToTarget': { argument: SaveRemoteRequest; answer: HostActionResult };
  'invoice:printToPDF': { argument: PrintToPdfRequest | undefined; answer: HostActionResult };
  'invoice:htmlToPDF': { argument: { html: string }; answer: HostActionResult };
  'invoice:savePDF': { argument: SavePdfRequest; answer: HostActionResult };
  'invoice:saveFile': { argument: SaveFileRequest; answer: HostActionResult };
  'invoice:print': { argument: undefined; answer: HostActionResult };
  'print:listPrinters': { argument: undefined; answer: HostActionResult };
  'print:label': { argument: LabelRequest; answer: HostActionResult };
  'print:document': { argument: DocumentRequest; answer: HostActionResult };
  'print:rawToPrinter': { argument: unknown; answer: HostActionResult };
}

export type HostChannel = keyof HostChannels;
export type ChannelArgument<C extends HostChannel> = HostChannels[C]['argument'];
export type ChannelAnswer<C extends HostChannel> = HostChannels[C]['answer'];

/** The messages from the host that a page may subscribe to. */
export const VALID_CHANNELS = ['update-available', 'sync-status', 'notification', 'deep-link:setup'] as const;
export type HostMessage = (typeof VALID_CHANNELS)[number];

type Ask<C extends HostChannel> = (argument: ChannelArgument<C>) => Promise<ChannelAnswer<C>>;
type AskNothing<C extends HostChannel> = () => Promise<ChannelAnswer<C>>;

export interface DesktopBridge {
  auth: {
    login: Ask<'auth:login'>;
    logout: AskNothing<'auth:logout'>;
    getCurrentUser: AskNothing<'auth:getCurrentUser'>;
  };
  dashboard: {
    /** The asking page is normally replaced while the answer is on its way: don't wait for it. */
    switch: Ask<'dashboard:switch'>;
  };
  data: {
    save(key: string, value: unknown): Promise<ChannelAnswer<'data:save'>>;
    get(key: string): Promise<unknown>;
    delete: Ask<'data:delete'>;
  };
  system: {
    getInfo: AskNothing<'system:getInfo'>;
    isOnline: AskNothing<'system:isOnline'>;
    openExternal: Ask<'system:openExternal'>;
    fetchDocument: Ask<'system:fetchDocument'>;
    saveDocument: Ask<'system:saveDocument'>;
    pickSaveTarget: Ask<'system:pickSaveTarget'>;
    saveRemoteToTarget: Ask<'system:saveRemoteToTarget'>;
  };
  invoice: {
    printToPDF(options?: PrintToPdfRequest): Promise<HostActionResult>;
    htmlToPDF(html?: string): Promise<HostActionResult>;
    savePDF: Ask<'invoice:savePDF'>;
    saveFile: Ask<'invoice:saveFile'>;
    print: AskNothing<'invoice:print'>;
  };
  print: {
    listPrinters: AskNothing<'print:listPrinters'>;
    label: Ask<'print:label'>;
    document: Ask<'print:document'>;
    rawToPrinter: Ask<'print:rawToPrinter'>;
  };
  deepLink: {
    onSetup(listener: (payload: DeepLinkSetupPayload) => void): number;
    removeSetupListener(id: number): void;
  };
  /** Gives the subscription's identifier, or nothing for a message that pages may not hear. */
  on(message: HostMessage, listener: (...values: unknown[]) => void): number | undefined;
  removeListener(message: HostMessage, id: number): boolean;
  removeAllListeners(message: HostMessage): void;
}

export interface BuildEnv {
  isDevelopment: boolean;
  isProduction: boolean;
}
