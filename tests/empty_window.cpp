// An empty WebKitGTK window, which ends when it begins to draw: the least that any start could take on this computer.
#include <webkit2/webkit2.h>

#include <cstdlib>

int main(int count, char** arguments) {
    gtk_init(&count, &arguments);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *view = webkit_web_view_new();
    gtk_window_set_default_size(GTK_WINDOW(window), 1280, 820);
    gtk_container_add(GTK_CONTAINER(window), view);
    auto loaded = +[](WebKitWebView* view, WebKitLoadEvent event, gpointer) {
        auto drawn = +[](GObject*, GAsyncResult*, gpointer) { std::_Exit(0); };
        constexpr const char* wait = "await new Promise(requestAnimationFrame)";
        if (event == WEBKIT_LOAD_FINISHED)
            webkit_web_view_call_async_javascript_function(view, wait, -1, nullptr, nullptr, nullptr, nullptr, drawn,
                                                           nullptr);
    };
    g_signal_connect(view, "load-changed", G_CALLBACK(loaded), nullptr);
    webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "", nullptr);
    gtk_widget_show_all(window);
    gtk_main();
}
