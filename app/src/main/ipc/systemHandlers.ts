/*
 * Answers the pages' requests for facts about the system, for opening web addresses, for fetching
 * documents and for saving files. Bytes that a page already holds are saved in one call, but
 * remote files take two: "system:pickSaveTarget" shows the dialog and returns a token, and
 * "system:saveRemoteToTarget" trades that token for the remembered place, then downloads into it.
 * The page so refers to the chosen place by token and not by path. Expected failures come back as
 * answers with a reason, and a dismissed dialog gives the separate answer "canceled".
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { hostname } from 'node:os';
import { basename, dirname, extname, join } from 'node:path';
import {
  app,
  BrowserWindow,
  dialog,
  type IpcMainInvokeEvent,
  net,
  type OpenDialogOptions,
  type SaveDialogOptions,
  shell,
} from 'electron';
import type { HostActionResult } from '../../shared/bridgeTypes';
import { canceled, failed } from './answers';
import { fieldsOf, isText, isWebAddress } from './arguments';
import { fetchDocumentBuffer, MAX_DOC_SIZE } from './fetchDocument';
import { freeFolder, freeName, safeFileName, suggestedName, withTypeExt } from './fileNames';
import { handle } from './handle';
import { saveBytes } from './saveBytes';
import { rememberTarget, type SaveTarget, sweepSaveTargets, takeTarget } from './saveTargets';

/** The most files of one folder download. */
const MAX_BATCH_FILES = 200;

/**
 * An Error with an empty message also falls through to the given code, so the page never gets a
 * blank reason.
 */
const reasonOf = (error: unknown, otherwise: string) =>
  (error instanceof Error && error.message) || otherwise;

/**
 * Falls back to the focused window when the sender belongs to no window. Both can be missing, so
 * callers must cope with null.
 */
function ownerOf(event: IpcMainInvokeEvent): BrowserWindow | null {
  return BrowserWindow.fromWebContents(event.sender) ?? BrowserWindow.getFocusedWindow();
}

/**
 * With an owner the dialog is attached to that window; without one it stands alone.
 */
function askWhereToSave(event: IpcMainInvokeEvent, options: SaveDialogOptions) {
  const owner = ownerOf(event);
  return owner ? dialog.showSaveDialog(owner, options) : dialog.showSaveDialog(options);
}

function askForFolder(event: IpcMainInvokeEvent, options: OpenDialogOptions) {
  const owner = ownerOf(event);
  return owner ? dialog.showOpenDialog(owner, options) : dialog.showOpenDialog(options);
}

export function registerSystemHandlers(): void {
  handle('system:getInfo', () => ({
    platform: process.platform,
    hostname: hostname(),
    version: app.getVersion(),
    runtimeVersion: process.versions.electron ?? '',
  }));

  handle('system:isOnline', () => net.isOnline());

  handle('system:openExternal', async address => {
    if (!isText(address)) return { ok: false, reason: 'empty' };
    // Checked before the protocol so that the page can tell a malformed address ("invalid") from a
    // well-formed one of a kind that is not opened ("protocol").
    if (!URL.canParse(address)) return { ok: false, reason: 'invalid' };
    if (!isWebAddress(address)) return { ok: false, reason: 'protocol' };
    try {
      await shell.openExternal(address);
      return { ok: true };
    } catch {
      return { ok: false, reason: 'invalid' };
    }
  });

  handle('system:fetchDocument', async address => {
    if (!isText(address)) return { ok: false, reason: 'empty' };
    try {
      // The URL constructor throws on a malformed address; the catch below turns that into an
      // answer with the error's message.
      if (!/^https?:$/.test(new URL(address).protocol)) return { ok: false, reason: 'protocol' };
      const { bytes, contentType } = await fetchDocumentBuffer(address);
      return { ok: true, base64: bytes.toString('base64'), contentType };
    } catch (error) {
      return { ok: false, reason: reasonOf(error, 'fetch-failed') };
    }
  });

  handle('system:saveDocument', async (argument, event) => {
    const { base64, defaultFilename } = fieldsOf(argument);
    if (!isText(base64)) return failed('No data');
    const bytes = Buffer.from(base64, 'base64');
    // Decoding base64 skips characters it does not know instead of throwing, so text without one
    // usable character arrives here as zero bytes.
    if (bytes.length === 0 || bytes.length > MAX_DOC_SIZE) return failed('Invalid size');
    try {
      const defaultPath = isText(defaultFilename) ? suggestedName(defaultFilename) : 'document';
      const { filePath } = await askWhereToSave(event, { title: 'Save document', defaultPath });
      if (!filePath) return canceled;
      await saveBytes(filePath, bytes);
      return { success: true, filePath };
    } catch (error) {
      return failed(reasonOf(error, 'save-failed'));
    }
  });

  handle('system:pickSaveTarget', async (argument, event) => {
    const { kind, defaultName } = fieldsOf(argument);
    if (kind !== 'file' && kind !== 'folder') return failed('Invalid kind');
    sweepSaveTargets();
    try {
      // The await matters: without it, a rejection in either function would pass this try block by
      // and the page would get no "pick-failed" answer.
      return await (kind === 'file' ? pickFile(event, defaultName) : pickFolder(event, defaultName));
    } catch (error) {
      return failed(reasonOf(error, 'pick-failed'));
    }
  });

  handle('system:saveRemoteToTarget', async argument => {
    const { token, files } = fieldsOf(argument);
    // Looked up before the files are checked, because the limit below depends on the target's
    // kind: one file for a file target, up to 200 for a folder.
    const target = takeTarget(token);
    if (!target) return failed('Save location expired — please try again');
    if (!Array.isArray(files) || files.length === 0) return failed('No files');
    if (files.length > (target.kind === 'file' ? 1 : MAX_BATCH_FILES)) return failed('Too many files');
    try {
      return await (target.kind === 'file' ? saveFile(target, files[0]) : saveFolder(target, files));
    } catch (error) {
      return failed(reasonOf(error, 'save-failed'));
    }
  });
}

async function pickFile(event: IpcMainInvokeEvent, defaultName: unknown): Promise<HostActionResult> {
  const defaultPath = safeFileName(defaultName, 'download');
  const { filePath } = await askWhereToSave(event, { title: 'Save file', defaultPath });
  if (!filePath) return canceled;
  // Kept in lower case beside the path, so that saveFile can later tell whether the person changed
  // the extension in the dialog.
  const suggestedExt = extname(defaultPath).toLowerCase();
  const token = rememberTarget({ kind: 'file', filePath, suggestedExt, at: Date.now() });
  return { success: true, token, name: basename(filePath) };
}

async function pickFolder(event: IpcMainInvokeEvent, defaultName: unknown): Promise<HostActionResult> {
  const { filePaths } = await askForFolder(event, {
    title: 'Choose where to save the files',
    buttonLabel: 'Save here',
    properties: ['openDirectory', 'createDirectory'],
  });
  // A dismissed dialog yields an empty list, which makes this undefined.
  const parent = filePaths[0];
  if (!parent) return canceled;
  const name = freeFolder(parent, safeFileName(defaultName, 'documents'));
  const dir = join(parent, name);
  // Not recursive, so it fails if something took the name after freeFolder looked; the caller
  // reports that as a failed pick. The token is made only afterwards and therefore stands for a
  // folder that was really created.
  await mkdir(dir);
  return { success: true, token: rememberTarget({ kind: 'folder', dir, at: Date.now() }), name };
}

async function saveFile(
  { filePath, suggestedExt }: SaveTarget & { kind: 'file' },
  file: unknown,
): Promise<HostActionResult> {
  const { url } = fieldsOf(file);
  if (!isWebAddress(url)) return failed('Invalid file URL');
  const { bytes, contentType } = await fetchDocumentBuffer(url);
  let path = filePath;
  // An extension that the user typed stays; the suggested one follows what was served.
  if (extname(filePath).toLowerCase() === suggestedExt) {
    const folder = dirname(filePath);
    const name = withTypeExt(basename(filePath), contentType);
    if (name !== basename(filePath)) {
      // The dialog let the person confirm overwriting only the path they picked. A name changed
      // here was never shown to them, so it must not meet an existing file.
      path = join(
        folder,
        freeName(name, taken => existsSync(join(folder, taken))),
      );
    }
  }
  await saveBytes(path, bytes);
  return { success: true, saved: 1, failed: [], path };
}

/**
 * Saves the files one after another, and a failure costs only the file concerned. With three files
 * of which one fails, the answer is success with saved 2 and one name in "failed"; success is
 * false only when nothing was saved.
 */
async function saveFolder(
  { dir }: SaveTarget & { kind: 'folder' },
  files: unknown[],
): Promise<HostActionResult> {
  // Names in lower case, because "Scan.pdf" and "scan.pdf" are the same file on some file systems.
  // The folder was newly made for this download, so only names from this loop can collide.
  const used = new Set<string>();
  const notSaved: string[] = [];
  let saved = 0;
  for (const [index, file] of files.entries()) {
    const { url, filename } = fieldsOf(file);
    // Declared outside the try block so that the catch can report it. If the download fails, the
    // page sees the name as it was before its extension was fitted.
    let name = safeFileName(filename, `file-${index + 1}`);
    try {
      if (!isWebAddress(url)) throw new Error('Invalid file URL');
      const { bytes, contentType } = await fetchDocumentBuffer(url);
      name = freeName(withTypeExt(name, contentType), taken => used.has(taken.toLowerCase()));
      // Reserved before the write, so a later file does not reuse the name even if this write
      // fails.
      used.add(name.toLowerCase());
      await saveBytes(join(dir, name), bytes);
      saved++;
    } catch {
      notSaved.push(name);
    }
  }
  return { success: saved > 0, saved, failed: notSaved, path: dir };
}
