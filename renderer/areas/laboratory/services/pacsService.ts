/*
 * Sends calls to the picture archive with the session in a header, and builds viewer addresses
 * that carry it in the query instead. Calls go through request, which sets the headers and turns
 * failures into errors, and readAnswer, which unwraps what came back. An upload needs a second
 * call, because the first tells only the archive's own identifier; opening by UID goes the other
 * way, from UID to identifier to viewer address. Settings and token are read afresh at each use.
 */
import { settings } from '#core/config/settings';
import { ApiError } from '#core/http/ApiError';
import { isWebPage, otherServer, refusalOf } from '#core/http/exchange';
import { getAuthToken } from '#core/http/request';
import { asText, expectList, type Fields, firstOf, isRecord, recordOf } from '#core/kit/answers';
import { path, queryOf } from '#core/kit/paths';

/** What the archive says of a file that it has taken in. */
export interface DicomUpload extends Fields {
  /** Its own identifier of the study to which the pictures belong. */
  ParentStudy?: string;
}

/** A study as the archive keeps it. */
export interface ArchiveStudy extends Fields {
  MainDicomTags?: { StudyInstanceUID?: string; StudyDescription?: string; StudyDate?: string };
}

type Query = Readonly<Record<string, unknown>>;

const OUT_OF_REACH = 'The picture archive could not be reached. Please check your connection.';
const NO_STUDY = 'Upload succeeded but no study id was returned.';
const NOT_FOUND = 'This study could not be found in PACS.';

/**
 * A 204 has no body to parse, so it gets a plain success. The check for a web page comes before
 * the types below, or an HTML page would be handed on as bytes.
 */
async function readAnswer(response: Response): Promise<unknown> {
  if (response.status === 204) return { success: true };
  if (isWebPage(response.headers)) throw otherServer();
  const type = response.headers.get('Content-Type') ?? '';
  // Whatever is not JSON comes back as an ArrayBuffer, also where no Content-Type was sent.
  if (type.includes('application/dicom') || !type.includes('application/json')) return response.arrayBuffer();
  const body: unknown = await response.json();
  // Only a body with both keys is unwrapped: { success: true, data: null } becomes null, while a
  // bare study stays whole.
  return isRecord(body) && 'success' in body && 'data' in body ? body.data : body;
}

/** Each call reaches the archive now or fails: nothing is kept here and nothing waits. */
async function request(address: string, init: RequestInit = {}): Promise<unknown> {
  const headers = new Headers();
  // For a form the browser writes this header itself, with the boundary between the parts; a value
  // set here would make the upload unreadable.
  if (!(init.body instanceof FormData)) headers.set('Content-Type', 'application/json');
  const token = getAuthToken();
  if (token) headers.set('Authorization', `Bearer ${token}`);
  try {
    // The headers come after init, so that they win over any in it.
    const response = await fetch(settings.pacsApiBaseUrl + address, { cache: 'no-store', ...init, headers });
    if (response.ok) return await readAnswer(response);
    const { ok, status, statusText } = response;
    // A refusal without a JSON body still keeps its status: the body then counts as {}.
    const body: unknown = await response.json().catch(() => ({}));
    throw refusalOf({ ok, status, statusText, headers: response.headers, body });
  } catch (error) {
    // Refusals keep their own message, and a call that its caller cancelled is not reported as a
    // lost connection.
    if (error instanceof ApiError || init.signal?.aborted) throw error;
    throw new ApiError(OUT_OF_REACH, { isOffline: true, originalMessage: String(error) });
  }
}

const get = (address: string, signal?: AbortSignal) => request(address, { signal });

/**
 * Gives '' for an address that cannot stand alone, such as "/viewer"; no parsed URL has that
 * origin, so it matches nothing.
 */
const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : '');

/** The archive itself and its viewers: an address that leads elsewhere must not take the session along. */
const isOwn = (url: URL) =>
  [settings.pacsApiBaseUrl, ...settings.pacsViewerUrls].some(own => originOf(own) === url.origin);

/** An address with the session of whoever is signed in. */
function attachToken(address: string, key = 'velto_token'): string {
  const token = getAuthToken();
  if (!token || !URL.canParse(address)) return address;
  const url = new URL(address);
  if (!isOwn(url)) return address;
  // The token goes into the query before the "#": "/viewer/#study?uuid=1" becomes
  // "/viewer/?velto_token=…#study?uuid=1".
  url.searchParams.set(key, token);
  return url.href;
}

/**
 * Without a configured viewer this is empty; the addresses built on it are then relative, and
 * attachToken returns them unchanged.
 */
const viewerBase = () => (settings.pacsViewerUrls[0] ?? '').replace(/\/$/, '');

async function getStudyViewerUrl(orthancStudyId: string): Promise<string> {
  const answer = await get(path`/orthanc/studies/${orthancStudyId}/viewer-url`);
  const { viewerUrl, data, url } = isRecord(answer) ? answer : {};
  // The address may stand at the top, inside data or under url. Where there is none it stays empty
  // through attachToken, and openViewer fails on it.
  const address = asText(firstOf(viewerUrl, isRecord(data) ? data.viewerUrl : '', url));
  // One that is signed opens this study by itself, and leaves no session in the browser's history.
  return /[?&]Signature=/.test(address) ? address : attachToken(address, 'token');
}

async function openViewer(orthancStudyId: string): Promise<string> {
  const address = await getStudyViewerUrl(orthancStudyId);
  if (!address) throw new Error('No viewer URL was returned for this study.');
  // With noopener, window.open returns null even when the window opens, so callers get the address
  // instead.
  window.open(address, '_blank', 'noopener,noreferrer');
  return address;
}

const getStudiesIndex = async (query: Query = {}, signal?: AbortSignal): Promise<Fields[]> =>
  expectList(await get(`/studies${queryOf(query)}`, signal), 'studies');

/**
 * An answer without a record becomes {}, so that uploadStudy can take the tags from it.
 */
const getStudyById = async (orthancStudyId: string): Promise<ArchiveStudy> =>
  recordOf<ArchiveStudy>(await get(path`/orthanc/studies/${orthancStudyId}`)) ?? {};

const getStudyByUid = async (studyInstanceUid: string): Promise<Fields | undefined> =>
  recordOf(await get(path`/studies/uid/${studyInstanceUid}`));

async function uploadDicom(file: Blob): Promise<DicomUpload | undefined> {
  const body = new FormData();
  body.append('file', file);
  return recordOf<DicomUpload>(await request('/orthanc/upload', { method: 'POST', body }));
}

/** The archive of X-rays, scans and other pictures, and its viewer. */
export const pacsService = {
  uploadDicom,
  /** Takes a file in and tells under which identifiers its study is found; fails when the archive made none. */
  async uploadStudy(file: Blob): Promise<{ orthancStudyId: string; studyInstanceUid: string }> {
    const orthancStudyId = asText((await uploadDicom(file))?.ParentStudy);
    if (!orthancStudyId) throw new Error(NO_STUDY);
    const { MainDicomTags } = await getStudyById(orthancStudyId);
    // Where the archive names no UID, its own identifier stands in, so neither field is empty.
    return { orthancStudyId, studyInstanceUid: asText(MainDicomTags?.StudyInstanceUID) || orthancStudyId };
  },
  getStudiesIndex,
  // patientId comes last, so a query cannot replace it.
  getStudiesByPatient: (patientId: string, query: Query = {}, signal?: AbortSignal) =>
    getStudiesIndex({ ...query, patientId }, signal),
  getStudyReport: (studyId: string) => get(path`/studies/${studyId}/report`),
  saveStudyReport: (studyId: string, report: Fields) =>
    request(path`/studies/${studyId}/report`, { method: 'POST', body: JSON.stringify(report) }),
  getStudies: (query: Record<string, string> = {}) => {
    // An empty query adds no question mark; { limit: '5' } gives "/orthanc/studies?limit=5".
    const text = new URLSearchParams(query).toString();
    return get(`/orthanc/studies${text && `?${text}`}`);
  },
  getStudyById,
  getStudyByUid,
  getStudyInstances: (orthancStudyId: string) => get(path`/orthanc/studies/${orthancStudyId}/instances`),
  // The cast is not checked at run time: it holds as long as the archive does not answer with
  // JSON.
  downloadInstance: (instanceId: string) =>
    get(path`/orthanc/instances/${instanceId}/download`) as Promise<ArrayBuffer>,
  getStudyViewerUrl,
  openViewer,
  async openViewerByUid(studyInstanceUid: string): Promise<string> {
    const study = await getStudyByUid(studyInstanceUid);
    // The identifier is looked for in the record itself, then one level down in its data.
    const orthancStudyId = asText(firstOf(study?.orthancStudyId, recordOf(study?.data)?.orthancStudyId));
    if (!orthancStudyId) throw new Error(NOT_FOUND);
    return openViewer(orthancStudyId);
  },
  attachToken,
  getViewerUrl: (orthancStudyId: string): string =>
    attachToken(`${viewerBase()}/viewer/#study?uuid=${encodeURIComponent(orthancStudyId)}`),
  getUploadUrl: (): string =>
    attachToken(`${viewerBase()}/ui/app/?pacs_api=${encodeURIComponent(settings.pacsApiBaseUrl)}`),
  getFhirImagingStudies: (patientId: string) => get(path`/fhir/imaging-study?patientId=${patientId}`),
};
