import type { Fields } from '#core/kit/answers';

declare module '#ui/shell/views' {
  interface Views {
    inspections: Fields;
    procurement: Fields;
    workorders: Fields;
    assets: Fields;
    servicing: { assetId?: string };
    parts: Fields;
  }
}
