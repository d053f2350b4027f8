/**
 * Turns a type of empty state into the address of its SVG, from files gathered at build time. The
 * values in `PICTURES` are file names without their ending, so their case must match, as in the
 * lower-case `message`.
 */
const files = import.meta.glob<string>('../assets/emptystateicons/*.svg', {
  eager: true,
  query: '?no-inline',
  import: 'default',
});

const PICTURES = {
  patients: 'User',
  staff: 'User',
  appointments: 'Calendar',
  calendar: 'Calendar',
  billing: 'Bill',
  invoices: 'Bill',
  data: 'Data',
  search: 'Search',
  documents: 'Document',
  notifications: 'Notification',
  tasks: 'Task',
  inbox: 'Inbox',
  messages: 'message',
  departments: 'Folder',
  folders: 'Folder',
  dashboard: 'Dashboard',
  photos: 'Photos',
  tags: 'Tags',
  wallet: 'Wallet',
  email: 'Email',
  upload: 'Upload',
  navigation: 'Navigation',
  cards: 'Cards',
  blogs: 'Blogs',
};

export type EmptyStateType = keyof typeof PICTURES;

/** The picture's address; a type without a picture of its own gets the one of `data`. */
export function emptyStatePicture(type: string): string | undefined {
  const name = Object.hasOwn(PICTURES, type) ? PICTURES[type as EmptyStateType] : PICTURES.data;
  // Undefined when no file has that name.
  return files[`../assets/emptystateicons/${name}_empty.svg`];
}
