/** The servers that a page may reach; `socket` adds the websocket of the health-record server. */
type Reach = 'ehr' | 'socket' | 'lis' | 'pacs' | 'viewers' | 'surveillance';

export interface PageRow {
  title: string;
  reaches: readonly Reach[];
  /** The page embeds the online map script. */
  map?: true;
  /** The page draws vector maps. */
  vectorMap?: true;
  /** The page runs scripts that it makes itself, from blob addresses. */
  blobScripts?: true;
  /** Written into the document, so that the page has its colours before any style sheet is there. */
  inlineStyle?: string;
  /** Which documents may show this page in a frame of theirs. */
  framedBy: 'nobody' | 'dashboards' | 'anybody';
}

const slateBase = 'body{margin:0;background:#f1f5f9}';
const doctor: PageRow = {
  title: 'Velto EHR - Doctor Dashboard',
  reaches: ['ehr', 'socket', 'lis', 'pacs', 'viewers'],
  map: true,
  framedBy: 'nobody',
};
const nurse: PageRow = {
  title: 'Velto EHR - Nurse Dashboard',
  reaches: ['ehr', 'socket', 'lis'],
  map: true,
  framedBy: 'nobody',
};
const radiology: PageRow = {
  title: 'Velto EHR - Radiology Dashboard',
  reaches: ['ehr', 'socket', 'pacs', 'viewers'],
  framedBy: 'nobody',
};
const staffPage: Omit<PageRow, 'title'> = {
  reaches: ['ehr', 'socket', 'lis'],
  framedBy: 'nobody',
};

/** Every page document of the application. The sign-in pages of a role show that role's dashboard root. */
export const pageTable = {
  'admin-auth': {
    title: 'Velto - Authentication',
    reaches: ['ehr', 'socket', 'lis', 'pacs'],
    map: true,
    inlineStyle: slateBase,
    framedBy: 'nobody',
  },
  admin: {
    title: 'Velto EHR - Admin Dashboard',
    reaches: ['ehr', 'socket', 'lis', 'pacs'],
    map: true,
    framedBy: 'nobody',
  },
  'doctor-auth': { ...doctor, title: 'Velto EHR - Doctor Login' },
  doctor,
  'nurse-auth': { ...nurse, title: 'Velto EHR - Nurse Login' },
  nurse,
  pharmacy: {
    title: 'Velto EHR - Pharmacy Dashboard',
    reaches: ['ehr', 'socket', 'lis', 'pacs'],
    map: true,
    vectorMap: true,
    framedBy: 'nobody',
  },
  laboratory: {
    title: 'Velto EHR - Laboratory Dashboard',
    reaches: ['ehr', 'socket', 'lis', 'pacs'],
    map: true,
    inlineStyle: slateBase,
    framedBy: 'nobody',
  },
  'radiology-auth': { ...radiology, title: 'Velto EHR - Radiology Login' },
  radiology,
  department: {
    ...staffPage,
    title: 'Velto EHR - Department Dashboard',
    // Clinics look at the pictures of their patients here.
    reaches: ['ehr', 'socket', 'lis', 'pacs', 'viewers'],
    map: true,
  },
  catering: { ...staffPage, title: 'Velto EHR - Catering Dashboard' },
  maintenance: { ...staffPage, title: 'Velto EHR - Maintenance Dashboard' },
  research: { ...staffPage, title: 'Velto EHR - Research Dashboard' },
  surveillance: {
    title: 'Velto EHR - Surveillance Dashboard',
    reaches: ['ehr', 'surveillance', 'lis'],
    vectorMap: true,
    blobScripts: true,
    framedBy: 'anybody',
  },
  'support-chat-frame': {
    title: 'Support Chat',
    reaches: [],
    inlineStyle: 'html,body{margin:0;padding:0;background:transparent;overflow:hidden}',
    framedBy: 'dashboards',
  },
} satisfies Record<string, PageRow>;

export type PageName = keyof typeof pageTable;

export const pageNames = Object.keys(pageTable) as PageName[];

export const pageRow = (page: PageName): PageRow => pageTable[page];

export const isPageName = (name: string): name is PageName => Object.hasOwn(pageTable, name);
