/*
 * Shows the host's file, folder, message and printer dialogs inside the page and turns the answers
 * into the results that Electron's callers expect. Each asynchronous dialog is described as a
 * request and passes through ask, which prefers the answerer, if one is set, and otherwise uses
 * the view of the owner window. File and folder dialogs repeat until the path is usable or the
 * person cancels.
 */
import { existsSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import type { DialogAnswer, DialogRequest } from '../page/drawDialog.ts';
import type { View } from '../screens/Screen.ts';
import type { WebContents } from './WebContents.ts';

type Owner = { webContents: WebContents };

interface FileOptions {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
}

interface MessageOptions {
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  defaultId?: number;
  cancelId?: number;
}

/** Answers a dialog in place of a person. */
export type DialogAnswerer = (request: DialogRequest) => DialogAnswer | Promise<DialogAnswer>;

/**
 * The check for existence comes first because statSync throws when nothing is there.
 */
const isFolder = (path: string) => existsSync(path) && statSync(path).isDirectory();

/** Electron's `dialog`, drawn over the page: a browser may show the system's own dialogs for itself only. */
export class Dialogs {
  answerer: DialogAnswerer | undefined;

  constructor(private readonly focused: () => Owner | null) {}

  async showSaveDialog(
    ...given: [FileOptions] | [Owner, FileOptions]
  ): Promise<{ canceled: boolean; filePath: string }> {
    const [owner, options] = this.read(given);
    let path = this.absolute(options.defaultPath ?? 'document');
    let detail: string | undefined;
    // Each round shows the path last entered, with the reason why it was not accepted.
    for (;;) {
      const answer = await this.ask(owner, {
        kind: 'save',
        title: options.title ?? 'Save',
        detail,
        path,
        buttons: ['Cancel', 'Save'],
        defaultId: 1,
        cancelId: 0,
      });
      // Button 1 is "Save", by its place in the buttons. An empty path counts as cancelling.
      if (answer.button !== 1 || !answer.path) return { canceled: true, filePath: '' };
      path = this.absolute(answer.path);
      // The folder check must come before the one for an existing file, or a folder would be
      // offered for replacement. When the person declines to replace a file, no branch applies and
      // the loop asks again.
      if (isFolder(path)) detail = 'This is a folder. Add a file name.';
      else if (!isFolder(dirname(path))) detail = `There is no folder ${dirname(path)}.`;
      else if (!existsSync(path) || (await this.mayReplace(owner, path)))
        return { canceled: false, filePath: path };
    }
  }

  async showOpenDialog(
    ...given: [FileOptions] | [Owner, FileOptions]
  ): Promise<{ canceled: boolean; filePaths: string[] }> {
    const [owner, options] = this.read(given);
    // An empty path resolves to the Downloads folder, or to the home folder if there is none.
    let path = this.absolute('');
    let detail: string | undefined;
    for (;;) {
      const answer = await this.ask(owner, {
        kind: 'folder',
        title: options.title ?? 'Choose a folder',
        detail,
        path,
        buttons: ['Cancel', options.buttonLabel ?? 'Open'],
        defaultId: 1,
        cancelId: 0,
      });
      if (answer.button !== 1 || !answer.path) return { canceled: true, filePaths: [] };
      path = this.absolute(answer.path);
      if (isFolder(path)) return { canceled: false, filePaths: [path] };
      detail = `There is no folder ${path}.`;
    }
  }

  async showMessageBox(...given: [MessageOptions] | [Owner, MessageOptions]): Promise<{ response: number }> {
    const [owner, options] = this.read(given);
    const { button } = await this.ask(owner, this.messageOf(options));
    return { response: button };
  }

  /**
   * Only for whoever answers in place of a person: a page that waits can't draw a question, and the browser then
   * asks its own.
   */
  showMessageBoxSync(...given: [MessageOptions] | [Owner, MessageOptions]): number {
    // The caller can't wait, so a promise from the answerer has no "button" yet and gives
    // cancelId, as does a missing answerer.
    const request = this.messageOf(this.read(given)[1]);
    const answer = this.answerer?.(request);
    return answer && 'button' in answer ? answer.button : request.cancelId;
  }

  /** Asks for a printer. The first choice needs none. */
  async choosePrinter(title: string, choices: string[]): Promise<string | undefined> {
    const answer = await this.ask(this.focused(), {
      kind: 'print',
      title,
      choices,
      buttons: ['Cancel', 'Print'],
      defaultId: 1,
      cancelId: 0,
    });
    // An empty or missing choice falls back to the first one, while undefined means that the
    // person cancelled.
    return answer.button === 1 ? answer.choice || choices[0] : undefined;
  }

  /**
   * Without buttons or ids this gives a single "OK" with index 0, which is then also the answer
   * when the dialog is dismissed.
   */
  private messageOf(options: MessageOptions): DialogRequest {
    return {
      kind: 'message',
      title: options.title ?? '',
      message: options.message,
      detail: options.detail,
      buttons: options.buttons ?? ['OK'],
      defaultId: options.defaultId ?? 0,
      cancelId: options.cancelId ?? 0,
    };
  }

  private async ask(owner: Owner | null, request: DialogRequest): Promise<DialogAnswer> {
    // Comes before the search for a window, so an answerer works even when none is open.
    if (this.answerer) return this.answerer(request);
    const view: View | undefined = await owner?.webContents.view;
    if (!view) throw new Error('No window is open that could show a dialog');
    // A page that is left takes its dialog along.
    return view.ask(request).catch(() => ({ button: request.cancelId }));
  }

  private async mayReplace(owner: Owner | null, path: string): Promise<boolean> {
    // Cancel is the default as well, so replacing a file takes a deliberate choice.
    const { button } = await this.ask(owner, {
      kind: 'message',
      title: 'Replace the file?',
      message: `${path} exists already.`,
      buttons: ['Cancel', 'Replace'],
      defaultId: 0,
      cancelId: 0,
    });
    return button === 1;
  }

  private read<T>(given: [T] | [Owner, T]): [Owner | null, T] {
    // Electron lets callers leave out the window, and the focused one then takes its place.
    return given.length === 2 ? given : [this.focused(), given[0]];
  }

  /**
   * "~/a.csv" lies in the home folder and "/tmp/../a.csv" becomes "/a.csv", while a bare "a.csv"
   * goes to Downloads if that folder exists, otherwise to the home folder.
   */
  private absolute(path: string): string {
    if (path.startsWith('~/')) return join(homedir(), path.slice(2));
    if (isAbsolute(path)) return resolve(path);
    const downloads = join(homedir(), 'Downloads');
    return resolve(isFolder(downloads) ? downloads : homedir(), path);
  }
}
