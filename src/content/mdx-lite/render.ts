import { createTranslator, type LanguageTag } from '../../../public/i18n.js';
import type { MdxLiteToken } from './block-rule.js';
import { componentError } from './markup.js';
import { MDX_MESSAGES } from './messages.js';

export interface MdxLiteRenderOptions {
  readonly locale?: LanguageTag;
}

/** The HTML of one component block; what fails shows as an error box in its place. */
export function renderMdxLiteComponent(
  { meta }: MdxLiteToken,
  { locale }: MdxLiteRenderOptions = {},
): string {
  const translate = createTranslator(MDX_MESSAGES, locale);
  return componentError(meta.name, new Error('Unsupported MDX-lite component.'), translate);
}
