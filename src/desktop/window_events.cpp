#include "desktop/window.hpp"

#include <deque>
#include <utility>

namespace orvane {
namespace {

// The engine brings keys and clicks to the page on two roads, and on each the next one waits until the page is done
// with the last. While the page is busy, a click would pass the letters that were typed before it, and letters the
// click into their field. So each waits here until the page has had the one before.
class Queue {
public:
    explicit Queue(WebKitWebView* view) : view_(view) {
        g_object_add_weak_pointer(G_OBJECT(view), reinterpret_cast<gpointer*>(&view_));
    }

    void pass(GdkEvent* event) {
        if (!is_input(event)) return gtk_main_do_event(event);
        if (waiting_.empty() && may_go(event)) return hand_over(event);
        // Of a double click the engine leaves out the plain press, but it knows it by what the desktop has next.
        bool repeats = event->type == GDK_2BUTTON_PRESS || event->type == GDK_3BUTTON_PRESS;
        if (repeats && !waiting_.empty() && waiting_.back()->type == GDK_BUTTON_PRESS) waiting_.pop_back();
        waiting_.emplace_back(gdk_event_copy(event));
    }

    void hold_clicks(bool hold) {
        if (patience_) g_source_remove(std::exchange(patience_, 0));
        auto lose_patience = +[](gpointer queue) -> gboolean {
            static_cast<Queue*>(queue)->patience_ = 0;
            static_cast<Queue*>(queue)->go_on();
            return G_SOURCE_REMOVE;
        };
        if (hold) patience_ = g_timeout_add_seconds(2, lose_patience, this);
        else go_on();
    }

private:
    using Event = unique_ptr<GdkEvent, decltype([](GdkEvent* event) { gdk_event_free(event); })>;

    bool is_input(const GdkEvent* event) const {
        bool moves = event->type == GDK_MOTION_NOTIFY || event->type == GDK_TOUCH_UPDATE || event->type == GDK_SCROLL;
        if (!view_ || !(moves || answers_after(event->type) > 0)) return false;
        GtkWidget* window = gtk_widget_get_toplevel(GTK_WIDGET(view_));
        return gdk_window_get_toplevel(event->any.window) == gtk_widget_get_window(window);
    }

    // With each answer the engine has brought the page at least one event more of those that it was given.
    static constexpr int after_click = 4;  // a press and movements may be before it
    static int answers_after(GdkEventType type) {
        switch (type) {
            case GDK_KEY_PRESS:
            case GDK_KEY_RELEASE:
                return 1;
            case GDK_BUTTON_PRESS:
            case GDK_2BUTTON_PRESS:
            case GDK_3BUTTON_PRESS:
            case GDK_BUTTON_RELEASE:
            case GDK_TOUCH_BEGIN:
            case GDK_TOUCH_END:
            case GDK_TOUCH_CANCEL:
                return after_click;
            default:
                return 0;
        }
    }

    bool may_go(const GdkEvent* event) const {
        return due_ == 0 && !(patience_ && answers_after(event->type) == after_click);
    }

    void hand_over(GdkEvent* event) {
        due_ = answers_after(event->type);  // first, for an input method may let the next event in meanwhile
        gtk_main_do_event(event);
        if (due_ > 0) ask();
    }

    // Any question would do: this one changes nothing.
    void ask() {
        auto hear = +[](GObject*, GAsyncResult*, gpointer queue) { static_cast<Queue*>(queue)->answered(); };
        if (view_) webkit_web_view_can_execute_editing_command(view_, "InsertText", nullptr, hear, this);
    }

    void answered() {
        if (--due_ > 0) ask();
        else go_on();
    }

    void go_on() {
        while (!waiting_.empty() && may_go(waiting_.front().get())) {
            Event next = std::move(waiting_.front());
            waiting_.pop_front();
            hand_over(next.get());
        }
    }

    WebKitWebView* view_;  // null once it is closed
    int due_ = 0;          // answers until the page has had the last event
    guint patience_ = 0;   // the timer that ends the wait of the clicks, as long as they wait
    std::deque<Event> waiting_;
};
unique_ptr<Queue> queue;

// Text is marked in one window of the desktop at a time: marking some elsewhere would unmark the amount that waits here
// to be typed over, and the next figure would be added to it.
bool marks_elsewhere(const GdkEvent* event) {
    return event->type == GDK_SELECTION_CLEAR && event->selection.selection == GDK_SELECTION_PRIMARY;
}

}  // namespace

void receive_events(WebKitWebView* view) {
    queue = std::make_unique<Queue>(view);
    auto receive = +[](GdkEvent* event, gpointer) {
        if (!marks_elsewhere(event)) queue->pass(event);
    };
    gdk_event_handler_set(receive, nullptr, nullptr);
}

void hold_clicks(bool hold) { queue->hold_clicks(hold); }

}  // namespace orvane
