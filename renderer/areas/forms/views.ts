import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    formBuilder: NoOptions;
  }
}

export const views = areaViews({
  formBuilder: {
    label: 'Form Builder',
    icon: 'Notepad.svg',
    for: ['admin'],
    open: () => import('./workspace/FormBuilderPage').then(m => m.FormBuilderPage),
    afresh: () => true,
  },
});
