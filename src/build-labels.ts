import { createTranslator, type LanguageTag, messageCatalog } from '../public/i18n.js';
import { isOfficialDistribution } from './build-info.js';
import type { BuildInfo } from './types/build-info.js';

interface LabelOptions {
  readonly language?: LanguageTag;
}

const BUILD_MESSAGES = messageCatalog({
  development: ['Development build', '开发构建'],
  community: ['Community build', '社区构建'],
  internal: ['Official internal build', '官方内部构建'],
  public: ['Official public build', '官方公开构建'],
  source: ['Official build (no update track)', '官方构建（无更新轨道）'],
  released: ['Released {date}', '发布于 {date}'],
});

export function buildDistributionLabel(
  buildInfo: BuildInfo,
  { language = 'en' }: LabelOptions = {},
): string {
  const translate = createTranslator(BUILD_MESSAGES, language);
  if (buildInfo.dev) return translate('development');
  if (!isOfficialDistribution(buildInfo)) return translate('community');
  return translate(buildInfo.releaseTrack);
}

export function releaseDateLabel(
  buildInfo: BuildInfo,
  { language = 'en' }: LabelOptions = {},
): string {
  const builtAt = new Date(buildInfo.builtAt);
  if (Number.isNaN(builtAt.getTime())) return '';
  const date = builtAt.toISOString().slice(0, 10);
  return createTranslator(BUILD_MESSAGES, language)('released', { date });
}

/** The lines below the version in the desktop app's about panel. */
export function aboutPanelCopyright(buildInfo: BuildInfo, options: LabelOptions = {}): string {
  const commit = buildInfo.dev && buildInfo.commit ? `Commit ${buildInfo.commit}` : '';
  return [releaseDateLabel(buildInfo, options), commit].filter(Boolean).join('\n');
}
