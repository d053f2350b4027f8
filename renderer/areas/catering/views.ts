import type { Fields } from '#core/kit/answers';

declare module '#ui/shell/views' {
  interface Views {
    today: Fields;
    statements: Fields;
    menu: Fields;
    requests: Fields;
  }
}
