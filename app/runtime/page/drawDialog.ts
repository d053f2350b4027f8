/** A question that the operating system's own dialogs would ask. */
export interface DialogRequest {
  /**
   * Only 'folder' makes a difference to the drawing, in the label of the path field. Which fields
   * appear depends on `path` and `choices`.
   */
  kind: 'save' | 'folder' | 'message' | 'print';
  title: string;
  message?: string;
  detail?: string;
  /** The path to begin with. */
  path?: string;
  /**
   * A button is known by its place in this list, which is also how `defaultId`, `cancelId` and the
   * answer name it.
   */
  buttons: string[];
  /** The button that Enter presses, and the one that Escape does. */
  defaultId: number;
  cancelId: number;
  /** Printers to choose from. */
  choices?: string[];
}

/**
 * `drawDialog` fills in the path and choice even when the person cancels, so look at `button`
 * before using them.
 */
export interface DialogAnswer {
  button: number;
  path?: string;
  choice?: string;
}

/** Draws the dialog over the page and waits for the answer. Sent to the page as text, so it stands alone. */
export function drawDialog(request: DialogRequest): Promise<DialogAnswer> {
  const make = <K extends keyof HTMLElementTagNameMap>(tag: K, text = '', style = '') => {
    const element = document.createElement(tag);
    // Set as text, so angle brackets in a file name or message appear as written and are not
    // parsed as markup.
    element.textContent = text;
    element.style.cssText = style;
    return element;
  };
  const dialog = make(
    'dialog',
    '',
    'width:480px;border:0;border-radius:12px;padding:24px;font:14px/1.5 "Inter Variable",system-ui,sans-serif;color:#1e293b;box-shadow:0 20px 50px #0f172a40',
  );
  dialog.setAttribute('aria-label', request.title);
  const form = make('form', '', 'display:grid;gap:12px;margin:0');
  form.method = 'dialog';
  form.append(make('strong', request.title, 'font-size:16px'));
  if (request.message) form.append(make('span', request.message));
  if (request.detail) form.append(make('span', request.detail, 'color:#64748b'));

  const field =
    'display:block;width:100%;box-sizing:border-box;margin-top:4px;padding:8px 10px;border:1px solid #cbd5e1;border-radius:8px;font:inherit';
  const path = make('input', '', field);
  path.value = request.path ?? '';
  const choice = make('select', '', field);
  for (const name of request.choices ?? []) choice.append(make('option', name));
  // An empty path still shows the field; only a missing one leaves it out. Both inputs exist
  // either way, so the close handler can read them.
  if (request.path !== undefined) {
    const label = make('label', request.kind === 'folder' ? 'Folder' : 'File');
    label.append(path);
    form.append(label);
  }
  if (request.choices) {
    const label = make('label', 'Printer');
    label.append(choice);
    form.append(label);
  }

  const row = make('div', '', 'display:flex;justify-content:flex-end;gap:8px;margin-top:8px');
  // The default button is moved to the end by style alone, and its number stays. With "Save" and
  // "Cancel" and a default of 0, "Save" appears last and still answers 0.
  for (const [index, text] of request.buttons.entries()) {
    const isDefault = index === request.defaultId;
    const colours = isDefault ? 'background:#1d4ed8;color:#fff;' : 'background:#fff;color:#1e293b;';
    const button = make(
      'button',
      text,
      `${colours}border:1px solid #cbd5e1;border-radius:8px;padding:8px 16px;font:inherit;font-weight:600;cursor:pointer;order:${isDefault ? 1 : 0}`,
    );
    // A button in a form submits it unless told otherwise, and submitting answers with the default
    // button.
    button.type = 'button';
    button.addEventListener('click', () => dialog.close(String(index)));
    row.append(button);
  }
  form.append(row);
  // Enter in the path field arrives here, as no button submits the form.
  form.addEventListener('submit', event => {
    event.preventDefault();
    dialog.close(String(request.defaultId));
  });
  dialog.append(form);
  document.body.append(dialog);

  return new Promise(resolve => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      // Escape closes the dialog without a return value, which stands for the cancel button. The
      // first button returns "0", which is not empty, so the two stay apart.
      const button = dialog.returnValue === '' ? request.cancelId : Number(dialog.returnValue);
      resolve({ button, path: path.value, choice: choice.value });
    });
    // Comes before the selection below, because a field in a closed dialog cannot take the focus.
    dialog.showModal();
    if (request.path !== undefined) {
      // The name without its ending, as other save dialogs select it.
      const start = Math.max(path.value.lastIndexOf('/'), path.value.lastIndexOf('\\')) + 1;
      // In "/home/a/report.pdf" the name starts at 8 and the dot is at 14, so "report" is
      // selected. In "/home/a/.profile" the dot is at the start itself, so the whole name is
      // selected.
      const dot = path.value.lastIndexOf('.');
      path.focus();
      path.setSelectionRange(start, dot > start ? dot : path.value.length);
    }
  });
}
