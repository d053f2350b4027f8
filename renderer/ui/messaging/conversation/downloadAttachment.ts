import { desktopBridge, openExternalLink } from '#core/bridge/bridge';
import { fileOf } from '#core/http/downloads';
import { saveFile } from '../../files/saveFile';

/** Through the host: true when the person saved the file or decided against it. */
async function saveByHost(address: string, name: string): Promise<boolean> {
  const system = desktopBridge()?.system;
  if (typeof system?.fetchDocument !== 'function' || typeof system.saveDocument !== 'function') return false;
  try {
    const { ok, base64 } = await system.fetchDocument(address);
    if (!ok || !base64) return false;
    const answer = await system.saveDocument({ base64, defaultFilename: name });
    return answer.success || answer.canceled === true;
  } catch {
    return false;
  }
}

/** Saves an attachment; where the page may not fetch it, the system's browser does. */
export async function downloadAttachment(address: string | undefined, name = 'download'): Promise<void> {
  if (!address || (await saveByHost(address, name))) return;
  try {
    const response = await fetch(address);
    if (!response.ok) throw new Error(`Download failed (${response.status})`);
    await saveFile({ name, content: await fileOf(response) });
  } catch {
    openExternalLink(address);
  }
}
