import { areaViews, given } from '#ui/shell/areaViews';

/** What a notice opens: what a department asks for, or a form that somebody wants to publish. */
export interface AskedForm {
  requestId?: string;
  approvalId?: string;
}

declare module '#ui/shell/views' {
  interface Views {
    formBuilder: AskedForm;
  }
}

export const views = areaViews({
  formBuilder: {
    label: 'Form Builder',
    icon: 'Notepad.svg',
    for: ['admin'],
    open: () => import('./workspace/FormBuilderPage').then(m => m.FormBuilderPage),
    props: context => ({ asked: given(context, 'formBuilder') ?? undefined }),
    afresh: () => true,
  },
});
