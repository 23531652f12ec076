import { DOCUMENT, inject, Injectable } from '@angular/core';
import { BackNavigationService } from '../navigation/back-navigation.ts';
import { PlatformService } from '../device/platform.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { SheetRegistry } from '../navigation/sheet-registry.ts';
import { attempt, NATIVE_PLUGINS } from './plugins.ts';

/** The app's background colour. */
const STATUS_BAR_COLOR = '#090a08';

/** Connects the app to the phone's status bar, hardware back button and keyboard. */
@Injectable({ providedIn: 'root' })
export class NativeShellService {
  private readonly platform = inject(PlatformService);
  private readonly plugins = inject(NATIVE_PLUGINS);
  private readonly sheets = inject(SheetRegistry);
  private readonly navigation = inject(BackNavigationService);
  private readonly scroll = inject(ScrollService);
  private readonly root = inject(DOCUMENT).documentElement;
  private started = false;

  start(): void {
    if (this.started || !this.platform.isNative()) return;
    this.started = true;
    this.root.classList.add('vl-native', `vl-${this.platform.kind}`);
    void attempt(() => this.colourStatusBar());
    if (this.platform.isAndroid()) void attempt(() => this.followBackButton());
    void attempt(() => this.followKeyboard());
  }

  private async colourStatusBar(): Promise<void> {
    const { StatusBar, Style } = await this.plugins.statusBar();
    await StatusBar.setStyle({ style: Style.Dark });
    if (this.platform.isAndroid()) await StatusBar.setBackgroundColor({ color: STATUS_BAR_COLOR });
  }

  private async followBackButton(): Promise<void> {
    const { App } = await this.plugins.app();
    await App.addListener('backButton', () => {
      if (this.sheets.closeTop() || this.navigation.back('hardware')) return;
      void attempt(() => App.minimizeApp());
    });
  }

  private async followKeyboard(): Promise<void> {
    const { Keyboard } = await this.plugins.keyboard();
    await Promise.allSettled([
      Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) =>
        this.markKeyboard(true, keyboardHeight),
      ),
      Keyboard.addListener('keyboardDidShow', () => this.scroll.revealFocused()),
      Keyboard.addListener('keyboardWillHide', () => this.markKeyboard(false, 0)),
    ]);
  }

  private markKeyboard(isOpen: boolean, height: number): void {
    this.root.classList.toggle('vl-kb-open', isOpen);
    this.root.style.setProperty('--vl-keyboard-height', `${height}px`);
  }
}
