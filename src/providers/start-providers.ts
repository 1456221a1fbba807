/*
 * Checks the model registry, adds the engine and proxy pages to the settings, and publishes the
 * providers' window objects. The check comes first: if it throws, no page is registered and
 * nothing is published.
 */
import { registerSettingsPage } from '../shell/settings/pages';
import { validateModelRegistry } from './registry/registry-check';
import { leaveEnginePage, renderEnginePage } from './settings/engine-page';
import { renderProxyPage } from './settings/proxy-page';
import { publishProviders } from './window-objects';

/** Makes the AI engines ready to be set up and asked. */
export function startProviders(): void {
  validateModelRegistry();
  registerSettingsPage({
    id: 'engine',
    section: 'user',
    before: 'shortcuts',
    label: '引擎（API 配置）',
    render: renderEnginePage,
    left: leaveEnginePage,
  });
  registerSettingsPage({ id: 'proxy', section: 'system', before: 'log', label: '代理设置', render: renderProxyPage });
  publishProviders();
}
