import type { Page } from 'playwright-core';

interface Person {
  /** The first empty project leads to a first rendering; whoever knows the way does without. */
  isNewcomer?: boolean | undefined;
  name?: string;
  email?: string;
  password?: string;
}

/** What a user does on the screens before the app. */
export function startScreens(page: Page) {
  return {
    /** Reads the agreement to its end and accepts it. */
    async acceptAgreement(): Promise<void> {
      const text = page.locator('#eula-body');
      // Before it is shown, there is nothing to scroll.
      await text.waitFor();
      await text.evaluate((element) => {
        element.scrollTop = element.scrollHeight;
      });
      await page.click('#btn-eula-ok:enabled');
    },

    /** Registers on the sign-in screen and enters the app. */
    async register({
      name = '林一',
      email = 'lin@example.com',
      password = 'secret-1',
      isNewcomer = false,
    }: Person = {}): Promise<void> {
      await page.locator('#screen-auth').waitFor();
      // The very first start offers it by itself.
      const toRegister = page.locator('#auth-switch button:text("注册")');
      if (await toRegister.isVisible()) await toRegister.click();
      await page.fill('#in-name', name);
      await page.fill('#in-email', email);
      await page.fill('#in-pass', password);
      await page.click('#btn-auth-go');
      await this.enterApp();
      if (!isNewcomer) await page.evaluate(() => window.VDQuickStart.pause());
    },

    async signIn({ email = 'lin@example.com', password = 'secret-1' }: Person = {}): Promise<void> {
      // After a registration the screen still stands ready for the next one.
      const toSignIn = page.getByText('直接登录');
      if (await toSignIn.isVisible()) await toSignIn.click();
      await page.fill('#in-email', email);
      await page.fill('#in-pass', password);
      await page.click('#btn-auth-go');
      await this.enterApp();
    },

    /** Waits until the app is shown, as after a start with a remembered sign-in. */
    async enterApp(): Promise<void> {
      await page.locator('#screen-app').waitFor();
    },
  };
}
